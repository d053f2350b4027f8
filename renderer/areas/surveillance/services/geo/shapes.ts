import type { Feature, Position } from 'geojson';

/** West, south, east, north. */
export type Box = [west: number, south: number, east: number, north: number];

/** The parts of an area, each with its outer line first and then its holes. */
const partsOf = ({ geometry }: Feature): Position[][][] => {
  if (geometry?.type === 'MultiPolygon') return geometry.coordinates;
  return geometry?.type === 'Polygon' ? [geometry.coordinates] : [];
};

/** Casts a ray: each edge that it crosses changes sides. Points on an edge fall on either side. */
export function pointInRing(lng: number, lat: number, ring: readonly Position[]): boolean {
  let isInside = false;
  ring.forEach(([x = 0, y = 0], at) => {
    const [beforeX = 0, beforeY = 0] = ring.at(at - 1) ?? [];
    if (y > lat === beforeY > lat) return;
    if (lng < x + ((beforeX - x) * (lat - y)) / (beforeY - y)) isInside = !isInside;
  });
  return isInside;
}

/** A place in a hole belongs to the area that lies in it. */
export const pointInFeature = (lng: number, lat: number, feature: Feature): boolean =>
  partsOf(feature).some(
    ([outer = [], ...holes]) =>
      pointInRing(lng, lat, outer) && !holes.some(hole => pointInRing(lng, lat, hole)),
  );

/** Around all parts of an area, its islands too; nothing where it has no shape. */
export function boxOf(...features: readonly Feature[]): Box | undefined {
  const box: Box = [Infinity, Infinity, -Infinity, -Infinity];
  for (const [x = 0, y = 0] of features.flatMap(partsOf).flat(2)) {
    box[0] = Math.min(box[0], x);
    box[1] = Math.min(box[1], y);
    box[2] = Math.max(box[2], x);
    box[3] = Math.max(box[3], y);
  }
  return Number.isFinite(box[0]) ? box : undefined;
}
