// node scripts/join-scripts.mjs FOLDER: joins the scripts of a finished build into fewer files.
//
// The builder gives each set of pages that share something a file of its own: some 200 small ones, of which a page
// needs up to 90. A phone far from the server waits longer for so many answers than for a few more kilobytes.
import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { gzipSync } from 'node:zlib';
import { rolldown } from 'rolldown';

/** One request more takes as long as so many bytes of script, packed as they travel. */
const REQUEST = 3000;

/** Where people come in. Whoever opens another page has most of what it needs already. */
const ENTRANCES = ['/', '/accedi', '/app/cerca', '/app/progetti/brief', '/artisti', '/artisti/*', '/studi/*'];

/** One load of an entrance counts as much as so many of another page. */
const ENTRANCE_WEIGHT = 20;

/**
 * Decides which scripts become one file: those that mostly the same pages need, as long as the requests that are saved
 * outweigh what other pages load in vain. Scripts with exactly the same pages always meet, so no two files ever need
 * each other.
 */
function group(scripts, pages) {
  let files = scripts.map((script) => ({ scripts: [script], size: script.size }));
  for (;;) {
    findPages(files, pages);
    const [one, other] = bestPair(files);
    if (!one) return files.map((file) => file.scripts.map(({ id }) => id));
    const joined = { scripts: [...one.scripts, ...other.scripts], size: one.size + other.size };
    files = [...files.filter((file) => file !== one && file !== other), joined];
  }
}

/** Notes for each file what it can't run without, itself included, and which pages load it. */
function findPages(files, pages) {
  const fileOf = new Map(files.flatMap((file) => file.scripts.map(({ id }) => [id, file])));
  for (const file of files) {
    file.pages = new Set();
    // A set goes on to what is added while it is walked.
    file.needs = new Set([file]);
    for (const { scripts } of file.needs) {
      for (const { imports } of scripts) for (const id of imports) file.needs.add(fileOf.get(id));
    }
  }
  for (const page of pages) for (const file of fileOf.get(page).needs) file.pages.add(page);
}

function bestPair(files) {
  let best = [];
  let most = 0;
  for (const [index, one] of files.entries()) {
    for (const other of files.slice(index + 1)) {
      const saved = loadsOf(one.pages.intersection(other.pages)) * REQUEST;
      if (saved <= most) continue;
      const gain = saved - inVain(one.pages, other) - inVain(other.pages, one);
      if (gain > most) [best, most] = [[one, other], gain];
    }
  }
  return best;
}

/** What these pages would load besides, if they got this file too. */
function inVain(pages, { needs }) {
  let size = 0;
  for (const file of needs) size += loadsOf(pages.difference(file.pages)) * file.size;
  return size;
}

function loadsOf(pages) {
  let loads = 0;
  for (const page of pages) loads += entrances.has(basename(page)) ? ENTRANCE_WEIGHT : 1;
  return loads;
}

/** Tells the bundler the groups as soon as it knows how the scripts hang together. */
function grouping() {
  const names = new Map();
  const plugin = {
    name: 'grouping',
    renderStart() {
      const all = [...this.getModuleIds()].map((id) => this.getModuleInfo(id));
      const scripts = all.map(({ id, code, importedIds }) => ({
        id,
        size: gzipSync(code).length,
        imports: importedIds,
      }));
      const pages = new Set(all.flatMap(({ dynamicallyImportedIds }) => dynamicallyImportedIds));
      for (const [index, ids] of group(scripts, pages).entries()) {
        for (const id of ids) names.set(id, `group-${index}`);
      }
    },
  };
  return { plugin, nameOf: (id) => names.get(id) };
}

/** Writes the joined scripts in place of the others, and returns where each of those is now. */
async function joinScripts(folder) {
  // What runs apart from the pages begins with a file of its own.
  const old = readdirSync(folder).filter((name) => name.endsWith('.js') && !name.startsWith('worker-'));
  const main = join(
    folder,
    old.find((name) => name.startsWith('main-')),
  );
  const { plugin, nameOf } = grouping();
  const bundle = await rolldown({
    input: { main },
    preserveEntrySignatures: 'allow-extension',
    plugins: [plugin],
  });
  const { output } = await bundle.write({
    dir: folder,
    entryFileNames: '[name]-[hash].js',
    chunkFileNames: 'chunk-[hash].js',
    minify: true,
    // Every page calls most of it at once. A browser that knows compiles it while it arrives.
    postBanner: ({ isEntry }) => (isEntry ? '//# allFunctionsCalledOnLoad' : ''),
    codeSplitting: { includeDependenciesRecursively: false, groups: [{ name: nameOf, debugName: 'pages' }] },
  });
  await bundle.close();
  const written = new Set(output.map(({ fileName }) => fileName));
  for (const name of old) if (!written.has(name)) rmSync(join(folder, name));
  return new Map(
    output.flatMap(({ fileName, moduleIds }) => moduleIds.map((id) => [basename(id), fileName])),
  );
}

/** The server's part of the build names the scripts that its pages begin with. */
function renameIn(file, newNames) {
  const text = readFileSync(file, 'utf8');
  writeFileSync(
    file,
    text.replace(/\b(main|chunk)-[\w-]{8}\.js\b/g, (name) => newNames.get(name) ?? name),
  );
}

const [browser, server] = ['browser', 'server'].map((part) => join(process.argv[2], part));
const { default: manifest } = await import(pathToFileURL(join(server, 'angular-app-manifest.mjs')));
/** A route names the script of its page first, then what that imports. */
const entrances = new Set(
  manifest.routes.filter(({ route }) => ENTRANCES.includes(route)).map(({ preload }) => preload[0]),
);
const newNames = await joinScripts(browser);
renameIn(join(browser, 'index.csr.html'), newNames);
for (const name of readdirSync(server, { recursive: true })) {
  if (/^angular-app-manifest|\bindex\./.test(name)) renameIn(join(server, name), newNames);
}
