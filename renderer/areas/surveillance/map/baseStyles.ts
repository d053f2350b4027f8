import type { LayerSpecification, RequestParameters, StyleSpecification } from 'maplibre-gl';
import { settings } from '#core/config/settings';

/** Drawn from what the application brings along: no tiles, no token, no connection. */
export const PLAIN = 'Plain';

/** The base maps of the vector-map service, by the names that people choose. */
export const MAP_BASE_STYLES = {
  Satellite: 'satellite-streets-v12',
  Streets: 'light-v11',
  Dark: 'dark-v11',
  Terrain: 'outdoors-v12',
} as const;

export type BaseStyle = typeof PLAIN | keyof typeof MAP_BASE_STYLES;

/** What can be chosen here: without a key of the service only the plain map. */
export const baseStyles = (): BaseStyle[] => [
  PLAIN,
  ...(settings.vectorMapUrl && settings.vectorMapKey
    ? (Object.keys(MAP_BASE_STYLES) as (keyof typeof MAP_BASE_STYLES)[])
    : []),
];

const plainStyle: StyleSpecification = {
  version: 8,
  sources: {},
  layers: [{ id: 'sea', type: 'background', paint: { 'background-color': '#E6EDF5' } }],
};

/** Styles stand under the service's address by their identifier. */
export const styleOf = (base: BaseStyle): StyleSpecification | string =>
  base === PLAIN ? plainStyle : `${settings.vectorMapUrl.replace(/\/$/, '')}/${MAP_BASE_STYLES[base]}`;

/** Where what a style names in the service's own scheme lies: its pictures, letters and tiles. */
function addressIn(origin: string, named: string): string {
  const [kind, owner, rest = ''] = named.split(/\/(.*?)\/(.*)/);
  if (kind === 'fonts') return `${origin}/fonts/v1/${owner}/${rest}`;
  if (kind === 'styles') return `${origin}/styles/v1/${owner}/${rest}`;
  if (kind === 'sprites') {
    const [, name, file] = /^(.*?)((?:@\dx)?\.\w+)$/.exec(rest) ?? [rest, rest, ''];
    return `${origin}/styles/v1/${owner}/${name}/sprite${file}`;
  }
  return `${origin}/v4/${named}.json?secure`;
}

/** Gives the key to the service, and to nobody else. */
export function serviceRequest(url: string): RequestParameters {
  const { vectorMapUrl, vectorMapKey } = settings;
  if (!vectorMapUrl || !URL.canParse(vectorMapUrl)) return { url };
  const { origin } = new URL(vectorMapUrl);
  const named = /^(?!https?:|data:|blob:|app:)\w+:\/\/(.+)$/.exec(url)?.[1];
  const address = named ? addressIn(origin, named) : url;
  if (!URL.canParse(address) || new URL(address).origin !== origin) return { url: address };
  const keyed = new URL(address);
  if (!keyed.searchParams.has('access_token')) keyed.searchParams.set('access_token', vectorMapKey);
  return { url: keyed.href };
}

/** What is coloured lies under the water, so that a coast stays a coast. */
export const findWaterLayerId = (layers: readonly LayerSpecification[]): string | undefined =>
  layers.find(
    layer =>
      layer.id === 'water' ||
      (layer.type === 'fill' && (layer['source-layer'] === 'water' || layer.id === 'water-depth')),
  )?.id;
