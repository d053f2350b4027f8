import { countryOf, describeAddress, describeNearby, type MapPlace } from './mapPlaceRules';
import type { FoundAddress, Geocoder, MapPoint, Places } from './mapService';

/** The service's answers to a question, or none for any status but "OK". */
export function geocode(
  geocoder: Geocoder,
  question: { location: MapPoint } | { address: string },
): Promise<FoundAddress[]> {
  return new Promise(resolve => {
    const asked = geocoder.geocode(question, (answers, status) =>
      resolve(status === 'OK' ? (answers ?? []) : []),
    );
    // The service also answers by a promise, whose refusal repeats the status.
    if (asked instanceof Promise) asked.catch(() => resolve([]));
  });
}

/** The address of a point; without one that of the nearest known place, within 50 metres; else undefined. */
export async function describePoint(
  point: MapPoint,
  geocoder: Geocoder,
  places: Places,
): Promise<MapPlace | undefined> {
  const at = { latitude: point.lat, longitude: point.lng };
  const answers = await geocode(geocoder, { location: point });
  if (answers.length > 0) return { ...at, ...describeAddress(answers) };

  const nearby = await new Promise<FoundAddress[]>(resolve =>
    places.nearbySearch({ location: point, radius: 50 }, (found, status) =>
      resolve(status === 'OK' ? (found ?? []) : []),
    ),
  );
  const first: Parameters<typeof describeNearby>[0] | undefined = nearby[0];
  if (!first) return undefined;
  const { place_id: placeId } = first;
  if (!placeId) return { ...at, ...describeNearby(first) };
  const fields = ['formatted_address', 'name', 'address_components'];
  const details = await new Promise<typeof first | null>(resolve =>
    places.getDetails({ placeId, fields }, (place, status) => resolve(status === 'OK' ? place : null)),
  );
  return { ...at, ...describeNearby(first, details) };
}

export const countryAt = async (point: MapPoint, geocoder: Geocoder): Promise<string> =>
  countryOf(await geocode(geocoder, { location: point }));
