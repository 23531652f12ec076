// node scripts/join-scripts.mjs FOLDER: merges the scripts of a finished build into fewer files.
//
// The builder creates some 300 small files, and a page needs up to 100 of them. With a high latency, 100 requests take
// longer than a few extra kilobytes. The builder's own optimisation doesn't prevent this: it mostly merges what the main
// script imports.
import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { gzipSync } from 'node:zlib';
import { rolldown } from 'rolldown';

/** Cost of an additional request, in bytes of compressed script that load in the same time. */
const REQUEST = 2000;

/** Pages on which visitors arrive. On all other pages, most scripts are already loaded. */
const ENTRY_ROUTES = [
  '/',
  '/accedi',
  '/app/cerca',
  '/app/progetti/brief',
  '/artisti',
  '/artisti/*',
  '/demo',
  '/studi/*',
];

/** How much more a visit to one of these pages counts than a visit to any other page. */
const ENTRY_WEIGHT = 30;

/**
 * Decides which scripts to merge into one file: those that mostly the same pages need, as long as the saved requests
 * outweigh what other pages load unnecessarily. Scripts that exactly the same pages need always end up together, so
 * there are no circular imports between files.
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

/** Adds to each file its dependencies, including itself, and the pages that load it. */
function findPages(files, pages) {
  const fileOf = new Map(files.flatMap((file) => file.scripts.map(({ id }) => [id, file])));
  for (const file of files) {
    file.pages = new Set();
    // Iterating over a set includes elements that are added meanwhile.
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

/** Bytes that these pages would load unnecessarily if they also got this file. */
function inVain(pages, { needs }) {
  let size = 0;
  for (const file of needs) size += loadsOf(pages.difference(file.pages)) * file.size;
  return size;
}

function loadsOf(pages) {
  let loads = 0;
  for (const page of pages) loads += entryScripts.has(basename(page)) ? ENTRY_WEIGHT : 1;
  return loads;
}

/** Throws if Angular's manifest doesn't name the script of each page on which visitors arrive. */
function checkManifest(pages) {
  const scripts = new Set([...pages].map((page) => basename(page)));
  const missing = ENTRY_ROUTES.filter((route) => !scripts.has(scriptOf(route))).join(', ');
  if (!missing) return;
  throw new Error(`Angular's manifest has no page script for ${missing}. Check ENTRY_ROUTES and scriptOf().`);
}

/** Bundler plugin that calculates the groups once all dependencies are known. */
function grouping() {
  const names = new Map();
  const plugin = {
    name: 'grouping',
    renderStart() {
      // The bundler's order varies. Sorting makes sure that the same sources always result in the same files.
      const all = [...this.getModuleIds()].sort().map((id) => this.getModuleInfo(id));
      const main = all.find(({ isEntry }) => isEntry);
      const pages = new Set(all.flatMap(({ dynamicallyImportedIds }) => dynamicallyImportedIds));
      checkManifest(pages);
      const scripts = all.map(({ id, code, importedIds }) => ({
        id,
        size: gzipSync(code).length,
        // Every page also needs what the main script imports.
        imports: pages.has(id) ? [...importedIds, ...main.importedIds] : importedIds,
      }));
      for (const [index, ids] of group(scripts, pages).entries()) {
        for (const id of ids) names.set(id, `group-${index}`);
      }
    },
  };
  return { plugin, nameOf: (id) => names.get(id) };
}

/** Replaces the scripts with merged ones. Returns a map from old to new file names. */
async function joinScripts(folder) {
  const main = join(
    folder,
    readdirSync(folder).find((name) => name.startsWith('main-')),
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
    // Every page calls most functions immediately. This hint lets browsers compile them while the script is loading.
    postBanner: ({ isEntry }) => (isEntry ? '//# allFunctionsCalledOnLoad' : ''),
    codeSplitting: { includeDependenciesRecursively: false, groups: [{ name: nameOf, debugName: 'pages' }] },
  });
  await bundle.close();
  const newNames = new Map();
  for (const { fileName, moduleIds } of output) {
    // Skips the module that the bundler adds, which is no file.
    for (const id of moduleIds) if (existsSync(id)) newNames.set(basename(id), fileName);
  }
  const written = new Set(newNames.values());
  for (const name of newNames.keys()) if (!written.has(name)) rmSync(join(folder, name));
  return newNames;
}

/** Updates the names of scripts in an HTML file or in a module of the server's part of the build. */
function renameIn(file, newNames) {
  let text = readFileSync(file, 'utf8');
  for (const [old, name] of newNames) text = text.replaceAll(old, name);
  writeFileSync(file, text);
}

const build = process.argv[2];
const { default: manifest } = await import(pathToFileURL(join(build, 'server', 'angular-app-manifest.mjs')));
/** A route lists its page's own script first, followed by the script's imports. */
const scriptOf = (path) => manifest.routes?.find(({ route }) => route === path)?.preload?.[0];
const entryScripts = new Set(ENTRY_ROUTES.map(scriptOf));
const newNames = await joinScripts(join(build, 'browser'));
for (const name of readdirSync(build, { recursive: true })) {
  if (/\.(html|mjs)$/.test(name)) renameIn(join(build, name), newNames);
}
