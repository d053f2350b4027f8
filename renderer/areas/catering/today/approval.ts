import type { Board, CountPreview, WardRow } from '../services/cateringRecords';

/** The beds that are cooked for otherwise, ward by ward: what somebody approves with a count. */
export interface ApprovedBeds {
  noMeal: { ward: string; beds: string[] }[];
  safe: { ward: string; bed: string; who: string; without: string }[];
  check: { ward: string; bed: string; who: string; text: string }[];
}

export function bedsToApprove(wards: readonly WardRow[]): ApprovedBeds {
  const alerts = wards.flatMap(({ wardName: ward, alerts: all }) => all.map(each => ({ ...each, ward })));
  return {
    noMeal: wards
      .filter(({ fastingBeds }) => fastingBeds.length > 0)
      .map(({ wardName, fastingBeds }) => ({ ward: wardName, beds: fastingBeds.map(each => each.bedLabel) })),
    safe: alerts
      .filter(({ flag }) => flag === 'clash')
      .map(each => ({
        ward: each.ward,
        bed: each.bedLabel,
        who: each.patientName,
        without: `no ${each.allergens.join(', ').toLowerCase()}`,
      })),
    check: alerts
      .filter(({ flag }) => flag !== 'clash')
      .map(each => ({
        ward: each.ward,
        bed: each.bedLabel,
        who: each.patientName,
        text: each.allergies.join(', '),
      })),
  };
}

/** The wards of a count with their names and beds, which a server may tell on the board alone. */
export const wardsOfCount = (preview: CountPreview, board: Board): WardRow[] =>
  preview.wards.map(ward => {
    const known = board.wards.find(({ wardId }) => wardId === ward.wardId);
    const isBare = !ward.wardName && known !== undefined;
    return isBare ? { ...known, totals: ward.totals } : ward;
  });

/** The board in place of a count that can't be asked for. */
export function countOfBoard(board: Board): CountPreview {
  const { wards, totals, unsignedWards, menuPublished, noMealBeds, safeMealBeds, namesBeds } = board;
  const signedWards = wards.filter(({ statement }) => ['signed', 'paper'].includes(statement.status)).length;
  return {
    wards,
    totals,
    unsignedWards,
    menuPublished,
    signedWards,
    totalWards: wards.length,
    noMealBeds,
    safeMealBeds,
    namesBeds,
  };
}

/** A bed among all: wards may number theirs alike. */
export const placeOf = (ward: string, bed: string): string => `${ward} ${bed}`;

/** Beds that stand differently in two counts. */
export function newBeds(before: ApprovedBeds | undefined, now: ApprovedBeds): Set<string> {
  if (!before) return new Set();
  const servedIn = ({ noMeal, safe }: ApprovedBeds) =>
    new Map([
      ...safe.map(({ ward, bed, without }) => [placeOf(ward, bed), without] as const),
      ...noMeal.flatMap(({ ward, beds }) => beds.map(bed => [placeOf(ward, bed), 'none'] as const)),
    ]);
  const known = servedIn(before);
  return new Set([...servedIn(now)].filter(([place, what]) => known.get(place) !== what).map(([at]) => at));
}
