import type { DecidedOn, Fact } from '#core/http/decisions';
import { asText } from '#core/kit/answers';
import { routeOf } from './surveillanceRoutes';
import { withScope } from './surveillanceScope';

/** Where a facility is put. Without a district it belongs to the one in which the place lies. */
export interface FacilityPosition {
  latitude: number;
  longitude: number;
  districtCode?: string;
}

/** Where its author saw it; nowhere, if nobody had placed it. */
export interface KnownPosition {
  lat?: number;
  lng?: number;
}

/** Under which names servers list facilities, and the position of each. */
const LISTS = ['', 'facilities.', 'items.', 'results.', 'rows.', 'points.'];
const NAMES = {
  latitude: ['lat', 'latitude', 'coords.lat', 'coords.latitude', 'location.lat', 'location.latitude'],
  longitude: [
    'lng',
    'longitude',
    'long',
    'coords.lng',
    'coords.longitude',
    'coords.long',
    'location.lng',
    'location.longitude',
    'location.long',
  ],
};

/** What a correction rests on: two people who move one facility at once would else undo each other's work unseen. */
export function positionKnown(id: string, known: KnownPosition, place: FacilityPosition): DecidedOn {
  const fact = (name: keyof typeof NAMES, value: number | undefined): Fact => [
    value,
    ...LISTS.flatMap(list => NAMES[name].map(field => `${list}${id}.${field}`)),
  ];
  const asked = Object.entries(withScope({ facilityId: id })).map(([name, value]) => [name, asText(value)]);
  const query = new URLSearchParams(asked.filter(([, value]) => value));
  return {
    read: `${routeOf('getFacilitiesGeo').path}?${query}`,
    facts: { latitude: fact('latitude', known.lat), longitude: fact('longitude', known.lng) },
    done: { latitude: fact('latitude', place.latitude), longitude: fact('longitude', place.longitude) },
  };
}
