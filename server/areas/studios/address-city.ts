import { cityByName } from '../../../src/app/domain/cities.ts';

/** Streets are named after cities, too: "Via Savona 12" isn't in Savona. */
const STREET =
  /^(via|viale|v\.le|vicolo|vico|piazza|p\.?za|piazzale|p\.?le|piazzetta|corso|c\.?so|largo|strada|calle|galleria|salita|lungo\p{L}+)(\s|$)/iu;

/** What else may follow the street. */
const NO_TOWN = /^(int|interno|scala|piano|citofono|angolo|italia|italy)\b/i;

/** The city that an address names: a known one, else what follows the street, as it is written. */
export function cityInAddress(address: string): string | null {
  return knownCityIn(address) ?? townIn(address);
}

function knownCityIn(address: string): string | null {
  const parts = address.split(/[,;()\d]+|\s[-–]\s/).map((part) => part.trim());
  for (const part of parts.toReversed()) {
    if (STREET.test(part)) continue;
    const words = part.split(/\s+/).filter(Boolean);
    for (let length = words.length; length > 0; length--) {
      for (let start = 0; start + length <= words.length; start++) {
        const city = cityByName(words.slice(start, start + length).join(' '));
        if (city) return city.name;
      }
    }
  }
  return null;
}

/** Behind a comma, a dash or the postal code, and without the province. */
function townIn(address: string): string | null {
  const [, ...parts] = address.split(/[,;]|\s[-–]\s|\b\d{5}\b/);
  const names = parts.map((part) => part.replace(/\(.*|\d\S*|\s\p{Lu}{2}\s*$/gu, '').trim());
  const isTown = (name: string) => /^\p{L}.{3,79}$/u.test(name) && !STREET.test(name) && !NO_TOWN.test(name);
  return names.findLast(isTown) ?? null;
}
