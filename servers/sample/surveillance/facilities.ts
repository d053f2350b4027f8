import { type Sample, sampleId } from '#servers/kit/sample';
import { AREAS, type Area } from './areas';
import { greenwichDay } from './days';

export type FacilityType = 'hospital' | 'clinic' | 'lab' | 'pharmacy';

/** A health facility as the surveillance server lists it. */
export interface ReportingFacility {
  _id: string;
  name: string;
  facilityType: FacilityType;
  countryCode: string;
  regionCode: string;
  districtCode: string;
  districtName: string;
  address: string;
  /** Some were never placed on the map. */
  latitude?: number;
  longitude?: number;
  /** The last day of which it has reported, as days from today: 0 where it reports as it should. */
  reportedUntil: number;
  lastSubmittedAt: string;
  beds: number;
}

const COUNTS: Record<string, Record<FacilityType, number>> = {
  PG: { hospital: 14, clinic: 62, lab: 18, pharmacy: 26 },
  WS: { hospital: 3, clinic: 8, lab: 2, pharmacy: 3 },
};
const WORDS: Record<FacilityType, string[]> = {
  hospital: ['General Hospital', 'District Hospital', 'Rural Hospital'],
  clinic: ['Health Centre', 'Clinic', 'Health Post', 'Urban Clinic'],
  lab: ['Public Health Laboratory', 'Hospital Laboratory'],
  pharmacy: ['Pharmacy', 'Medical Store'],
};
/** Settlements, by the area that they lie in; further facilities are called by their area. */
const PLACES: Record<string, string[]> = {
  MPL: ['Lae', 'Bulolo', 'Finschhafen', 'Kaiapit', 'Wau', 'Menyamya', 'Kabwum', 'Mutzing'],
  NCD: ['Boroko', 'Gerehu', 'Waigani', 'Hohola', 'Kaugere', 'Gordons'],
  EHG: ['Goroka', 'Kainantu', 'Okapa', 'Henganofi'],
  MPM: ['Madang', 'Bogia', 'Saidor', 'Walium'],
  ESW: ['Wewak', 'Maprik', 'Angoram', 'Ambunti'],
  TUA: ['Apia', 'Vaitele', 'Siumu'],
  AAN: ['Leulumoega', 'Fasitoo'],
  FAA: ['Tuasivi', 'Salelologa'],
};

/**
 * Days since the last report of those that are silent. All of Manus is, for longer than the last whole week reaches back:
 * nobody knows how many are ill there.
 */
const SILENT: Readonly<Record<number, number>> = {
  12: 4,
  21: 15,
  43: 16,
  57: 5,
  65: 24,
  87: 38,
  102: 7,
  109: 12,
};

const round = (value: number) => Math.round(value * 10_000) / 10_000;

function facility(
  sample: Sample,
  country: string,
  place: { area: Area; at: number; number: number },
  facilityType: FacilityType,
): ReportingFacility {
  const { area, at, number } = place;
  const dice = sample.dice(`facility ${country} ${number}`);
  const town = PLACES[area.code]?.[at] ?? (at === 0 ? area.name : `${area.name} ${at + 1}`);
  const angle = dice.next() * 2 * Math.PI;
  const distance = Math.sqrt(dice.next()) * area.reach * 0.95;
  const isPlaced = number % 17 !== 9;
  const isLate = country === 'PG' && (number % 8 === 5 || number === 1 || number === 2);
  const silent = country === 'PG' ? SILENT[number] : undefined;
  const reportedUntil = silent ? -silent : isLate ? -1 : 0;
  return {
    _id: sampleId('surveillance facility', `${country} ${number}`),
    name: `${town} ${WORDS[facilityType][at % WORDS[facilityType].length]}`,
    facilityType,
    countryCode: country,
    regionCode: area.regionCode,
    districtCode: area.code,
    districtName: area.name,
    address: `${town}, ${area.name}`,
    ...(isPlaced && {
      latitude: round(area.latitude + distance * Math.sin(angle)),
      longitude: round(area.longitude + distance * Math.cos(angle)),
    }),
    reportedUntil,
    lastSubmittedAt:
      reportedUntil === 0
        ? new Date(
            Math.min(Date.now(), Date.parse(greenwichDay(sample)) + dice.int(60, 360) * 60_000),
          ).toISOString()
        : new Date(Date.now() + (reportedUntil * 24 - dice.int(2, 20)) * 3_600_000).toISOString(),
    beds: facilityType === 'hospital' ? dice.int(40, 260) : facilityType === 'clinic' ? dice.int(0, 12) : 0,
  };
}

/** 120 facilities of Papua New Guinea, of which 8 are silent and 15 late, and those of Samoa. */
export function facilities(sample: Sample): ReportingFacility[] {
  return Object.entries(COUNTS).flatMap(([country, counts]) => {
    const areas = AREAS.filter(each => each.countryCode === country);
    const types = Object.entries(counts).flatMap(([type, count]) =>
      Array.from({ length: count }, () => type as FacilityType),
    );
    const here = new Map<string, number>();
    return types.map((type, number) => {
      const area = areas[number % areas.length]!;
      const key = `${area.code} ${type}`;
      const at = here.get(key) ?? 0;
      here.set(key, at + 1);
      return facility(sample, country, { area, at, number }, type);
    });
  });
}
