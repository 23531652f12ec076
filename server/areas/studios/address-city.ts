import { cityByName } from '../../../src/app/domain/catalog/cities.ts';

/** Streets can be named after cities: "Via Savona 12" isn't in Savona. */
const STREET =
  /^(via|viale|v\.le|vicolo|vico|piazza|p\.?za|piazzale|p\.?le|piazzetta|corso|c\.?so|largo|strada|calle|galleria|salita|lungo\p{L}+)(\s|$)/iu;

/** Parts of an address after the street that aren't a town, such as the floor. */
const NO_TOWN = /^(int|interno|scala|piano|citofono|angolo|italia|italy)\b/i;

/** Returns the city in an address: a known one, or else the town after the street, as it is written. */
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

/** The town after a comma, a dash or the postal code, without the province. */
function townIn(address: string): string | null {
  const [, ...parts] = address.split(/[,;]|\s[-–]\s|\b\d{5}\b/);
  const names = parts.map((part) => part.replace(/\(.*|\d\S*|\s\p{Lu}{2}\s*$/gu, '').trim());
  const isTown = (name: string) => /^\p{L}.{3,79}$/u.test(name) && !STREET.test(name) && !NO_TOWN.test(name);
  return names.findLast(isTown) ?? null;
}
