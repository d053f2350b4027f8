import { asNumber, asText, type Fields, firstOf, inside, isRecord } from '#core/kit/answers';

/** Where a corrected position waits on this device, the lists of places show it already. */
export const PLACES = { collection: 'surveillance-facilities' };

/** A facility, or a place with patients or cases, on the map. */
export interface MapPoint {
  id?: string;
  lng: number;
  lat: number;
  name?: string;
  /** Of a facility: its type's code in small letters. */
  type?: string;
  status?: string;
  /** Patients or cases there. */
  count?: number;
  disease?: string;
  districtCode?: string;
  /** Where a point of cases is one facility's. */
  facilityId?: string;
}

const isPoint = (value: unknown) =>
  isRecord(value) &&
  firstOf(value.lat, value.latitude) !== undefined &&
  firstOf(value.lng, value.longitude) !== undefined;

const DEPTH = 6;

/** The lists of an answer, the outer ones first; what stands in a list is not looked into. */
function* listsIn(answer: unknown, depth = 0): Generator<unknown[]> {
  if (Array.isArray(answer)) {
    if (answer.length > 0) yield answer;
  } else if (isRecord(answer) && depth < DEPTH) {
    for (const value of Object.values(answer)) yield* listsIn(value, depth + 1);
  }
}

/** The points of an answer of any shape: the first list with places in it, else the first list of records. */
export function findPointList(answer: unknown): Fields[] {
  const lists = [...listsIn(answer)];
  const found = lists.find(list => list.some(isPoint)) ?? lists.find(([first]) => isRecord(first)) ?? [];
  return found.filter(isRecord);
}

const districtOf = (row: Fields) => asText(firstOf(row.districtCode, row.regionCode)) || undefined;
const textOf = (...values: unknown[]) => asText(firstOf(...values)) || undefined;

type Unplaced = Omit<MapPoint, 'lng' | 'lat'> & { lng?: number; lat?: number };

/** Map libraries fail on places that don't exist. */
const isPlaced = (point: Unplaced): point is MapPoint =>
  point.lng !== undefined &&
  point.lat !== undefined &&
  Math.abs(point.lat) <= 90 &&
  Math.abs(point.lng) <= 180;

/** Nobody works in the sea off Africa: 0/0 means that nobody knows. */
const isSomewhere = ({ lng, lat }: MapPoint) => lng !== 0 || lat !== 0;

/** The code of a facility's kind; `usual` where it doesn't tell any. */
export const facilityTypeIn = (row: Fields, usual?: string): string =>
  asText(firstOf(row.type, row.facilityType, row.organizationType, row.category, usual)).toLowerCase();

/** `type` counts for those that don't tell theirs. */
export const facilityPoints = (rows: readonly Fields[], type?: string): MapPoint[] =>
  rows
    .map((row): Unplaced => {
      const places = [row, inside(row.coords), inside(row.location)];
      return {
        id: textOf(row.id, row._id, row.facilityId),
        lat: asNumber(firstOf(...places.flatMap(place => [place.lat, place.latitude]))),
        lng: asNumber(firstOf(...places.flatMap(place => [place.lng, place.longitude, place.long]))),
        name: textOf(row.name, row.facilityName, row.title),
        type: facilityTypeIn(row, type),
        status: textOf(row.status, row.freshness),
        districtCode: districtOf(row),
      };
    })
    .filter(isPlaced)
    .filter(isSomewhere);

/** Rows that are on no map: they count in their district all the same, which may lack its only hospital else. */
export function unplacedIn(
  rows: readonly Fields[],
  points: readonly MapPoint[],
): Pick<MapPoint, 'id' | 'districtCode' | 'count'>[] {
  const drawn = new Set(points.map(({ id }) => id));
  return rows.flatMap(row => {
    const id = textOf(row.id, row._id, row.patientId, row.facilityId);
    const districtCode = districtOf(row);
    if (drawn.has(id) || !districtCode) return [];
    return [{ id, districtCode, count: asNumber(firstOf(row.count, row.total, row.patients)) }];
  });
}

export const patientPoints = (rows: readonly Fields[]): MapPoint[] =>
  rows
    .map(
      (row): Unplaced => ({
        id: textOf(row.id, row.patientId, row.facilityId),
        lng: asNumber(firstOf(row.lng, row.longitude, row.long)),
        lat: asNumber(firstOf(row.lat, row.latitude)),
        name: textOf(row.name, row.patientName),
        status: textOf(row.status),
        count: asNumber(firstOf(row.count, row.total, row.patients)) ?? 0,
        districtCode: districtOf(row),
        facilityId: textOf(row.facilityId),
      }),
    )
    .filter(isPlaced)
    .filter(isSomewhere);

export const diseasePoints = (rows: readonly Fields[]): MapPoint[] =>
  rows
    .map(
      (row): Unplaced => ({
        lng: asNumber(firstOf(row.lng, row.longitude)),
        lat: asNumber(firstOf(row.lat, row.latitude)),
        name: textOf(row.disease, row.name),
        disease: textOf(row.disease, row.name),
        count: asNumber(firstOf(row.count, row.cases, row.total)) ?? 0,
        districtCode: districtOf(row),
        facilityId: textOf(row.facilityId),
      }),
    )
    .filter(isPlaced);

export const sumOfCounts = (points: readonly MapPoint[]): number =>
  points.reduce((sum, { count = 0 }) => sum + count, 0);
