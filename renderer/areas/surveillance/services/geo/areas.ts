import type { Feature, FeatureCollection } from 'geojson';
import { asText } from '#core/kit/answers';
import { pointInFeature } from './shapes';

/** Distance over the ground in kilometres. */
export function distanceKm(lat1: number, lng1: number, lat2: number, lng2: number): number {
  const rad = Math.PI / 180;
  const [across, along] = [((lat2 - lat1) * rad) / 2, ((lng2 - lng1) * rad) / 2];
  const a = Math.sin(across) ** 2 + Math.cos(lat1 * rad) * Math.cos(lat2 * rad) * Math.sin(along) ** 2;
  return 12_742 * Math.atan2(Math.sqrt(a), Math.sqrt(1 - a));
}

/** What both countries answer alike from their boundaries. `group` is the field that names the larger part of the country. */
export function areasOf(areas: FeatureCollection, group: string, regionOf: (name: string) => string | null) {
  const groups = new Map(
    areas.features.map(({ properties }) => [asText(properties?.code), asText(properties?.[group])]),
  );
  const find = (lat: number, lng: number): Feature | undefined =>
    areas.features.find(feature => pointInFeature(lng, lat, feature));
  return {
    /** The code of the district that holds the point: exact, so that what lies in none has none. */
    assignDistrictCode: (lat: number, lng: number): string | null =>
      asText(find(lat, lng)?.properties?.code) || null,
    assignDistrict: (lat: number, lng: number) => find(lat, lng)?.properties ?? null,
    districtToRegionCode: (districtCode: string): string | null => regionOf(groups.get(districtCode) ?? ''),
  };
}
