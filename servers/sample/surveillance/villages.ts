import { AREAS, type Area } from './areas';

const WORDS = ['Upper', 'Lower', 'New', 'Old', 'Station', 'Mission'];

export interface Village {
  pcode: string;
  name: string;
  districtCode: string;
  lat: number;
  lng: number;
}

/** The villages of an area, on a ring around its middle. */
export const villagesOf = (area: Area): Village[] =>
  WORDS.map((word, at) => ({
    pcode: `${area.code}-V${at + 1}`,
    name: `${word} ${area.name}`,
    districtCode: area.code,
    lat: area.latitude + area.reach * 0.6 * Math.sin(at),
    lng: area.longitude + area.reach * 0.6 * Math.cos(at),
  }));

interface Placed {
  districtCode: string;
  latitude?: number;
  longitude?: number;
}

/** The village to which a facility is nearest; nothing where nobody has placed it. */
export function villageOf({ districtCode, latitude, longitude }: Placed): string | undefined {
  const area = AREAS.find(({ code }) => code === districtCode);
  if (!area || latitude === undefined || longitude === undefined) return undefined;
  const away = ({ lat, lng }: Village) => Math.hypot(lat - latitude, lng - longitude);
  return villagesOf(area).sort((a, b) => away(a) - away(b))[0]?.pcode;
}
