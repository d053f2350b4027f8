import type { Feature, FeatureCollection, Point } from 'geojson';
import type {
  BackgroundLayerSpecification,
  GeoJSONSource,
  GeoJSONSourceSpecification,
  Map as GlMap,
  LayerSpecification,
} from 'maplibre-gl';

type OverlayLayer = Exclude<LayerSpecification, BackgroundLayerSpecification>;

/** What a screen puts on the map, whatever base map lies under it. */
export interface Overlay {
  sources: Readonly<Record<string, GeoJSONSourceSpecification>>;
  /** From below to above. */
  layers: readonly OverlayLayer[];
}

/** Lines draw the borders: smooth edges of each area below them would double the work of a computer without a graphics card. */
const withoutEdges = (layer: OverlayLayer): OverlayLayer =>
  layer.type === 'fill' ? { ...layer, paint: { ...layer.paint, 'fill-antialias': false } } : layer;

/** Marks a layer that goes below the water of the base map. */
export const underWater = { metadata: { underWater: true } };
const isUnderWater = ({ metadata }: LayerSpecification) => metadata === underWater.metadata;

const differs = (a: unknown, b: unknown) => a !== b && JSON.stringify(a) !== JSON.stringify(b);
const withoutData = ({ data: _, ...options }: GeoJSONSourceSpecification) => options;
const namesIn = (...records: (object | undefined)[]) =>
  new Set(records.flatMap(each => Object.keys(each ?? {})));

function changeLayer(map: GlMap, before: OverlayLayer, after: OverlayLayer): void {
  if (before === after) return;
  const { id } = after;
  if (differs(before.filter, after.filter)) map.setFilter(id, after.filter);
  for (const part of ['paint', 'layout'] as const) {
    const [old, now] = [before[part], after[part]] as (Record<string, unknown> | undefined)[];
    for (const name of namesIn(old, now)) {
      if (!differs(old?.[name], now?.[name])) continue;
      if (part === 'paint') map.setPaintProperty(id, name as 'fill-color', now?.[name] as string);
      else map.setLayoutProperty(id, name as 'visibility', now?.[name] as 'visible');
    }
  }
}

const NOTHING: Overlay = { sources: {}, layers: [] };

/** Changes what is on the map into what should be, and touches nothing else: its tiles are made once. */
export function drawOverlay(map: GlMap, next: Overlay, before: Overlay = NOTHING, water?: string): void {
  const stays = (id: string) => {
    const [old, now] = [before.sources[id], next.sources[id]];
    return Boolean(old && now) && !differs(withoutData(old!), withoutData(now!));
  };
  const wanted = new Set(next.layers.map(({ id }) => id));
  const staying = new Map(
    before.layers.filter(({ id, source }) => wanted.has(id) && stays(source)).map(layer => [layer.id, layer]),
  );
  for (const { id } of before.layers) if (!staying.has(id) && map.getLayer(id)) map.removeLayer(id);
  for (const id of Object.keys(before.sources)) if (!stays(id) && map.getSource(id)) map.removeSource(id);
  for (const [id, source] of Object.entries(next.sources)) {
    if (!stays(id)) map.addSource(id, source);
    else if (source.data !== before.sources[id]?.data) map.getSource<GeoJSONSource>(id)?.setData(source.data);
  }
  for (const [at, layer] of next.layers.entries()) {
    const old = staying.get(layer.id);
    if (old) {
      changeLayer(map, old, layer);
      continue;
    }
    const above = next.layers
      .slice(at + 1)
      .find(each => isUnderWater(each) === isUnderWater(layer) && map.getLayer(each.id));
    map.addLayer(withoutEdges(layer), above?.id ?? (isUnderWater(layer) ? water : undefined));
  }
}

/** One for all sources without anything: what stays the same is not drawn again. */
const EMPTY: FeatureCollection = { type: 'FeatureCollection', features: [] };

export const collection = (features: readonly Feature[] = []): FeatureCollection =>
  features.length === 0 ? EMPTY : { type: 'FeatureCollection', features: [...features] };

export const pointFeature = (
  { lng, lat }: { lng: number; lat: number },
  properties: Feature['properties'],
): Feature<Point> => ({
  type: 'Feature',
  properties,
  geometry: { type: 'Point', coordinates: [lng, lat] },
});
