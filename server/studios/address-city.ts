import { cityByName, type City } from '../../src/app/domain/cities.ts';

/** Streets are named after cities, too: "Via Savona 12" isn't in Savona. */
const STREET =
  /^(via|viale|v\.le|vicolo|vico|piazza|p\.?za|piazzale|p\.?le|piazzetta|corso|c\.?so|largo|strada|calle|borgo|galleria|salita|lungo\p{L}+)(\s|$)/iu;

/** The known city that an address names, in one of its parts between commas and numbers. */
export function cityInAddress(address: string): City | null {
  const parts = address.split(/[,;()\d]+|\s[-–]\s/).map((part) => part.trim());
  for (const part of parts.toReversed()) {
    if (STREET.test(part)) continue;
    const words = part.split(/\s+/).filter(Boolean);
    for (let length = words.length; length > 0; length--) {
      for (let start = 0; start + length <= words.length; start++) {
        const city = cityByName(words.slice(start, start + length).join(' '));
        if (city) return city;
      }
    }
  }
  return null;
}
