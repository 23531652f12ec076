import { lazy } from '../lazy.ts';
import { dashed, foldAccents } from '../slug.ts';

export interface City {
  /** Italian name, used for storage and display. */
  readonly name: string;
  readonly slug: string;
  readonly lat: number;
  readonly lng: number;
  /** ISO 3166 alpha-2 */
  readonly country: string;
}

export type Coords = Pick<City, 'lat' | 'lng'>;

type CityRow = readonly [name: string, lat: number, lng: number, country?: string];

const ROWS: readonly CityRow[] = [
  ['Bologna', 44.4949, 11.3426],
  ['Modena', 44.6471, 10.9252],
  ['Parma', 44.8015, 10.3279],
  ['Reggio Emilia', 44.6983, 10.6312],
  ['Ravenna', 44.4184, 12.2035],
  ['Rimini', 44.0594, 12.5683],
  ['Ferrara', 44.8381, 11.6198],
  ['Piacenza', 45.0526, 9.693],
  ['Forlì', 44.2227, 12.0407],
  ['Cesena', 44.1391, 12.2431],
  ['Cervia', 44.2587, 12.3559],
  ['Imola', 44.3532, 11.7147],
  ['Milano', 45.4642, 9.19],
  ['Monza', 45.5845, 9.2744],
  ['Sesto San Giovanni', 45.5351, 9.2383],
  ['Bergamo', 45.6983, 9.6773],
  ['Brescia', 45.5416, 10.2118],
  ['Como', 45.8081, 9.0852],
  ['Erba', 45.8117, 9.2248],
  ['Varese', 45.8206, 8.8251],
  ['Pavia', 45.1847, 9.1582],
  ['Cremona', 45.1332, 10.0227],
  ['Mantova', 45.1564, 10.7914],
  ['Lecco', 45.8566, 9.3977],
  ['Lodi', 45.3142, 9.5033],
  ['Sondrio', 46.1699, 9.8715],
  ['Torino', 45.0703, 7.6869],
  ['Novara', 45.4469, 8.6219],
  ['Alessandria', 44.9131, 8.6147],
  ['Asti', 44.9008, 8.2064],
  ['Cuneo', 44.3844, 7.5427],
  ['Aosta', 45.7371, 7.3206],
  ['Biella', 45.5629, 8.0583],
  ['Verbania', 45.9217, 8.5519],
  ['Vercelli', 45.3202, 8.4185],
  ['Genova', 44.4056, 8.9463],
  ['La Spezia', 44.1025, 9.824],
  ['Sanremo', 43.8159, 7.7761],
  ['Imperia', 43.8897, 8.0395],
  ['Savona', 44.3091, 8.4772],
  ['Venezia', 45.4408, 12.3155],
  ['Mestre', 45.4906, 12.2381],
  ['Padova', 45.4064, 11.8768],
  ['Verona', 45.4384, 10.9916],
  ['Vicenza', 45.5455, 11.5354],
  ['Treviso', 45.6669, 12.243],
  ['Trieste', 45.6495, 13.7768],
  ['Udine', 46.0711, 13.2346],
  ['Trento', 46.0748, 11.1217],
  ['Bolzano', 46.4983, 11.3548],
  ['Belluno', 46.1425, 12.2167],
  ['Rovigo', 45.0703, 11.79],
  ['Gorizia', 45.9409, 13.6219],
  ['Pordenone', 45.9564, 12.6615],
  ['Firenze', 43.7696, 11.2558],
  ['Prato', 43.8777, 11.1023],
  ['Pisa', 43.7228, 10.4017],
  ['Livorno', 43.5485, 10.3106],
  ['Lucca', 43.8429, 10.5027],
  ['Siena', 43.3188, 11.3308],
  ['Arezzo', 43.4633, 11.8796],
  ['Grosseto', 42.7635, 11.1124],
  ['Massa', 44.0354, 10.1397],
  ['Carrara', 44.0793, 10.0977],
  ['Pistoia', 43.9336, 10.9173],
  ['Perugia', 43.1107, 12.3908],
  ['Città di Castello', 43.4573, 12.2441],
  ['Terni', 42.5636, 12.6427],
  ['Ancona', 43.6158, 13.5189],
  ['Pesaro', 43.9098, 12.9131],
  ['Macerata', 43.3002, 13.4532],
  ['Urbino', 43.7262, 12.6366],
  ['Ascoli Piceno', 42.854, 13.5749],
  ['Fermo', 43.1604, 13.7166],
  ['Roma', 41.9028, 12.4964],
  ['Latina', 41.4676, 12.9037],
  ['Viterbo', 42.4207, 12.1077],
  ['Frosinone', 41.64, 13.3401],
  ['Rieti', 42.404, 12.8625],
  ['Pescara', 42.4618, 14.2161],
  ["L'Aquila", 42.3498, 13.3995],
  ['Chieti', 42.351, 14.1675],
  ['Teramo', 42.6589, 13.7044],
  ['Campobasso', 41.5603, 14.6627],
  ['Isernia', 41.5937, 14.233],
  ['Napoli', 40.8518, 14.2681],
  ['Salerno', 40.6824, 14.7681],
  ['Caserta', 41.0725, 14.3311],
  ['Avellino', 40.9146, 14.7906],
  ['Benevento', 41.1298, 14.7826],
  ['Bari', 41.1171, 16.8719],
  ['Lecce', 40.3515, 18.175],
  ['Taranto', 40.4644, 17.247],
  ['Foggia', 41.4622, 15.5446],
  ['Barletta', 41.3196, 16.2839],
  ['Andria', 41.2317, 16.2917],
  ['Trani', 41.2777, 16.4101],
  ['Brindisi', 40.6327, 17.9418],
  ['Potenza', 40.6404, 15.8056],
  ['Matera', 40.6664, 16.6043],
  ['Catanzaro', 38.9098, 16.5877],
  ['Crotone', 39.0808, 17.127],
  ['Vibo Valentia', 38.676, 16.1],
  ['Cosenza', 39.2983, 16.2537],
  ['Reggio Calabria', 38.1113, 15.6473],
  ['Palermo', 38.1157, 13.3615],
  ['Catania', 37.5079, 15.083],
  ['Messina', 38.1938, 15.554],
  ['Siracusa', 37.0755, 15.2866],
  ['Agrigento', 37.3111, 13.5765],
  ['Caltanissetta', 37.4901, 14.0629],
  ['Enna', 37.567, 14.2795],
  ['Ragusa', 36.9269, 14.7255],
  ['Trapani', 38.0176, 12.5365],
  ['Cagliari', 39.2238, 9.1217],
  ['Sassari', 40.7259, 8.5557],
  ['Olbia', 40.9234, 9.4964],
  ['Nuoro', 40.3209, 9.3307],
  ['Oristano', 39.9062, 8.5886],
  ['Carbonia', 39.1672, 8.5222],
  ['Tempio Pausania', 40.9005, 9.1046],
  ['Berlino', 52.52, 13.405, 'DE'],
  ['Londra', 51.5074, -0.1278, 'GB'],
  ['Barcellona', 41.3874, 2.1686, 'ES'],
  ['Parigi', 48.8566, 2.3522, 'FR'],
  ['Amsterdam', 52.3676, 4.9041, 'NL'],
  ['Vienna', 48.2082, 16.3738, 'AT'],
  ['Zurigo', 47.3769, 8.5417, 'CH'],
  ['Lugano', 46.0037, 8.9511, 'CH'],
  ['Varsavia', 52.2297, 21.0122, 'PL'],
  ['Tokyo', 35.6762, 139.6503, 'JP'],
  ['Auckland', -36.8485, 174.7633, 'NZ'],
];

/** Foreign names and province names, after the city that they belong to. One string is the smallest download. */
const OTHER_NAMES = `aosta aoste
barcellona barcelona barcelone
barletta barlettaandriatrani
bergamo bergame
berlino berlin
bologna bologne bolonia
bolzano bozen
como come
cremona cremone
ferrara ferrare
firenze florence florenz florencia
forli forlicesena
genova genoa genua genes
livorno livourne
londra london londres
lucca lucques
mantova mantua mantoue
massa massacarrara
messina messine
milano milan mailand
modena modene
monza monzaebrianza
napoli naples neapel napoles
padova padua padoue
palermo palerme
parigi paris
parma parme
pavia pavie
perugia perouse perusa
pesaro pesaroeurbino
pisa pise
ravenna ravenne ravena
reggioemilia reggionellemilia
roma rome rom
sestosangiovanni sesto
siena sienne
siracusa syracuse syrakus
taranto tarente tarento
tokyo tokio
torino turin
trento trient trente
treviso trevise
trieste triest
varsavia warsaw warschau varsovie varsovia
venezia venice venedig venise venecia
verona verone
vicenza vicence
vienna wien vienne viena
zurigo zurich`;

/** Maps the `cityKey` of another name to that of the city. */
export const CITY_ALIASES: Readonly<Record<string, string>> = /* @__PURE__ */ Object.fromEntries(
  /* @__PURE__ */ OTHER_NAMES.split('\n').flatMap((row) => {
    const [city, ...names] = row.split(' ');
    return names.map((name) => [name, city]);
  }),
);

export const CITIES: readonly City[] = /* @__PURE__ */ ROWS.map(([name, lat, lng, country = 'IT']) => ({
  name,
  slug: citySlug(name),
  lat,
  lng,
  country,
}));

const citiesBySlug = /* @__PURE__ */ lazy(() => new Map(CITIES.map((city) => [city.slug, city])));
const citiesByKey = /* @__PURE__ */ lazy(() => new Map(CITIES.map((city) => [cityKey(city.name), city])));

export function citySlug(name: string): string {
  return dashed(foldAccents(name.trim()));
}

/** Normalises a name for comparison: "L'Aquila" and "l aquila" have the same key. */
export function cityKey(name: string): string {
  return foldAccents(name).replace(/[^a-z]/g, '');
}

/** Returns the keys of the city's other names. */
export function otherCityNames(name: string): string[] {
  const key = cityKey(name);
  return Object.keys(CITY_ALIASES).filter((alias) => CITY_ALIASES[alias] === key);
}

export function cityByName(name: string | null | undefined): City | null {
  if (!name) return null;
  const key = cityKey(name);
  const alias = Object.hasOwn(CITY_ALIASES, key) ? CITY_ALIASES[key] : '';
  return citiesByKey().get(key) ?? citiesByKey().get(alias) ?? null;
}

/** Finds a city by its slug or name. */
export function findCity(slugOrName: string | null | undefined): City | null {
  if (!slugOrName) return null;
  return citiesBySlug().get(slugOrName) ?? cityByName(slugOrName);
}

export function cityCoords(name: string | null | undefined): Coords | null {
  const city = cityByName(name);
  return city && { lat: city.lat, lng: city.lng };
}
