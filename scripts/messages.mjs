// Collects all Italian source texts of the app and all messages of the server. Reports translations that are missing,
// unused, or have lost a placeholder. With --check, fails if there are any.
//
// A text is found if it is a literal in translate('…') or msg('…'), the message of an error in the contract, or the
// input of the `tr` pipe in a template.
import { parseTemplate } from '@angular/compiler';
import { readFileSync, readdirSync } from 'node:fs';
import { dirname, join, relative } from 'node:path';
import ts from 'typescript';
import { root } from './project.mjs';

const locales = ['en', 'es', 'fr', 'de'];
const markers = new Map([
  ['translate', 0],
  ['msg', 0],
  ['publicRouteData', 1],
  ['clientRouteData', 1],
  ['artistRouteData', 1],
  ['studioRouteData', 1],
]);
const texts = new Map();

const note = (text, place) => {
  if (text.trim() && !texts.has(text)) texts.set(text, place);
};

function gatherTemplate(template, file) {
  const seen = new Set();
  const strings = (node) => {
    if (!node || typeof node !== 'object') return;
    if (typeof node.value === 'string' && node.constructor.name === 'LiteralPrimitive')
      note(node.value, file);
    for (const branch of [node.trueExp, node.falseExp, node.left, node.right, node.expression])
      strings(branch);
  };
  const walk = (node) => {
    if (!node || typeof node !== 'object' || seen.has(node)) return;
    seen.add(node);
    if (node.constructor.name === 'BindingPipe' && node.name === 'tr') strings(node.exp);
    for (const key of Object.keys(node)) if (!/[sS]pan|i18n/.test(key)) walk(node[key]);
  };
  walk(parseTemplate(template, file, { preserveWhitespaces: false }).nodes);
}

function gatherCode(file) {
  const source = ts.createSourceFile(file, readFileSync(file, 'utf8'), ts.ScriptTarget.Latest, true);
  const literals = (node) => {
    if (ts.isStringLiteralLike(node)) note(node.text, file);
    else if (ts.isConditionalExpression(node)) [node.whenTrue, node.whenFalse].forEach(literals);
    else if (ts.isParenthesizedExpression(node)) literals(node.expression);
    else if (ts.isBinaryExpression(node)) [node.left, node.right].forEach(literals);
  };
  const walk = (node) => {
    if (ts.isCallExpression(node)) {
      const name = ts.isPropertyAccessExpression(node.expression) ? node.expression.name : node.expression;
      const place = markers.get(name.text);
      if (place !== undefined && node.arguments[place]) literals(node.arguments[place]);
    }
    if (ts.isPropertyAssignment(node) && ts.isStringLiteralLike(node.initializer)) {
      if (node.name.text === 'message' && file.startsWith(join(root, 'contract')))
        note(node.initializer.text, file);
      if (node.name.text === 'template') gatherTemplate(node.initializer.text, file);
      if (node.name.text === 'templateUrl') {
        const html = join(dirname(file), node.initializer.text);
        gatherTemplate(readFileSync(html, 'utf8'), html);
      }
    }
    ts.forEachChild(node, walk);
  };
  walk(source);
}

/** Whether the app uses the text. Some texts in src/app/domain are used only by the server. */
const isOfApp = (place) => /^src.app.(pages|core|ui)/.test(relative(root, place ?? ''));
const placeholders = (text) => (text.match(/\{\w+\}/g) ?? []).sort().join();

for (const room of ['src', 'server', 'contract']) {
  for (const entry of readdirSync(join(root, room), { recursive: true })) {
    if (entry.endsWith('.ts') && !entry.endsWith('.spec.ts')) gatherCode(join(root, room, entry));
  }
}

const faults = [];
for (const locale of locales) {
  const folder = join(root, 'public', 'i18n', locale);
  const catalogue = new Map();
  for (const file of readdirSync(folder)) {
    for (const [text, translation] of Object.entries(JSON.parse(readFileSync(join(folder, file), 'utf8')))) {
      if (catalogue.has(text)) faults.push(`${locale}: twice, in ${file} too: ${text}`);
      if (placeholders(text) !== placeholders(translation))
        faults.push(`${locale}: other placeholders: ${text}`);
      if (!texts.has(text)) faults.push(`${locale}/${file}: used nowhere: ${text}`);
      if (file === 'mail.json' && isOfApp(texts.get(text)))
        faults.push(`${locale}/${file}: isn't loaded by the app: ${text}`);
      catalogue.set(text, translation);
    }
  }
  for (const [text, place] of texts) {
    if (!catalogue.has(text)) faults.push(`${locale}: missing: ${text}  (${place.slice(root.length)})`);
  }
}

if (faults.length) console.log(faults.join('\n'));
console.log(`${texts.size} texts, ${faults.length} faults`);
if (faults.length && process.argv.includes('--check')) process.exit(1);
