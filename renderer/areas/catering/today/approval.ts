import type { Board, CountPreview, WardRow } from '../services/cateringRecords';

/** The beds that are cooked for otherwise, ward by ward: what somebody approves with a count. */
export interface ApprovedBeds {
  noMeal: { ward: string; beds: string[] }[];
  safe: { bed: string; who: string; without: string }[];
  check: { bed: string; who: string; text: string }[];
}

export function bedsToApprove(wards: readonly WardRow[]): ApprovedBeds {
  const alerts = wards.flatMap(ward => ward.alerts);
  return {
    noMeal: wards
      .filter(({ fastingBeds }) => fastingBeds.length > 0)
      .map(({ wardName, fastingBeds }) => ({ ward: wardName, beds: fastingBeds.map(each => each.bedLabel) })),
    safe: alerts
      .filter(({ flag }) => flag === 'clash')
      .map(each => ({
        ...{ bed: each.bedLabel, who: each.patientName },
        without: `no ${each.allergens.join(', ').toLowerCase()}`,
      })),
    check: alerts
      .filter(({ flag }) => flag !== 'clash')
      .map(each => ({ bed: each.bedLabel, who: each.patientName, text: each.allergies.join(', ') })),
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
  const { wards, totals, unsignedWards, menuPublished } = board;
  const signedWards = wards.filter(({ statement }) => ['signed', 'paper'].includes(statement.status)).length;
  return {
    ...{ wards, totals, unsignedWards, menuPublished, signedWards, totalWards: wards.length },
    ...{ noMealBeds: '', safeMealBeds: '' },
  };
}

/** Beds that stand differently in two counts. */
export function newBeds(before: ApprovedBeds | undefined, now: ApprovedBeds): Set<string> {
  if (!before) return new Set();
  const marks = ({ noMeal, safe }: ApprovedBeds) => [
    ...noMeal.flatMap(({ beds }) => beds.map(bed => `${bed} none`)),
    ...safe.map(({ bed, without }) => `${bed} ${without}`),
  ];
  const known = new Set(marks(before));
  return new Set(
    marks(now)
      .filter(mark => !known.has(mark))
      .map(mark => mark.split(' ')[0]!),
  );
}
