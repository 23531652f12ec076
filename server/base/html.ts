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

/** Trusted markup, styles or scripts from our own code. Only these are inserted without escaping. */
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

/** Template tag that escapes every string inserted into markup: html`<p>${name}</p>` */
export function html(texts: TemplateStringsArray, ...values: Value[]): Markup {
  return new Markup(String.raw({ raw: texts }, ...values.map(toMarkup)));
}

function toMarkup(value: Value): string {
  return typeof value === 'string' ? escapeHtml(value) : [value].flat().join('');
}

/** Source expression that allows an inline script or style in a Content Security Policy. */
export const policyHash = (text: string) => `'sha256-${createHash('sha256').update(text).digest('base64')}'`;
