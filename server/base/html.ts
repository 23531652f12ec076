import { createHash } from 'node:crypto';

const ENTITIES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
};

export function escapeHtml(text: string): string {
  return text.replace(/[&<>"']/g, (character) => ENTITIES[character]);
}

/** Markup, styles or scripts that were written here: they alone stand in other markup as they are. */
export class Markup {
  readonly #text: string;

  constructor(text: string) {
    this.#text = text;
  }

  toString(): string {
    return this.#text;
  }
}

type Value = string | Markup | readonly Markup[];

/** Markup with values in it, every one of them escaped: html`<p>${name}</p>` */
export function html(texts: TemplateStringsArray, ...values: Value[]): Markup {
  return new Markup(String.raw({ raw: texts }, ...values.map(toMarkup)));
}

function toMarkup(value: Value): string {
  return typeof value === 'string' ? escapeHtml(value) : [value].flat().join('');
}

/** How a content policy names a script or a style that stands in the page itself. */
export const policyHash = (text: string) => `'sha256-${createHash('sha256').update(text).digest('base64')}'`;
