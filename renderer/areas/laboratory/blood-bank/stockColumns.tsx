/*
 * Describes the blood stock as table columns, once for the screen and once for a file. Both lists
 * are built from the same column objects and differ in the volume, which the screen draws under
 * the component. In a column `value` is the plain value and `cell`, where given, what is drawn.
 * The status column shows what the record says, while the expiry column judges the date itself.
 */
import { asNumber } from '#core/kit/answers';
import { dateOnly, formatDay, hospitalDay } from '#core/kit/dates';
import { dayColumn } from '#ui/table/columns';
import type { Column } from '#ui/table/tableRules';
import type { BloodUnit } from '../services/bloodBankService';
import { fromBloodComponentCode, fromBloodGroupCode } from '../vocabulary';
import { freshness, type UnitHistory, unitName, unitStatus } from './bloodRules';
import { BLOOD_UNIT_STATUSES } from './bloodWords';
import '../shared/requests/requests.css';
import './blood-bank.css';

const dayValue = (value: unknown) => {
  const day = dateOnly(value as string);
  // Without a zone the text is read as local midnight, so "2026-11-27" stays the 27th everywhere.
  // The bare date would be read as midnight UTC, which is still the 26th west of Greenwich.
  return day ? new Date(`${day}T00:00`) : undefined;
};

/** Blood groups are read across a table: large, and always the same way. */
export const BloodGroup = ({ of }: { of: unknown }) => (
  <span className="bb-group">{String(fromBloodGroupCode(of) ?? '') || '—'}</span>
);

/** The last day on which it may be given. */
export function Expiry({ unit }: { unit: BloodUnit }) {
  // With 10 March as the hospital's day, 9 March is expired, 10 to 17 March is soon and 18 March
  // is fresh.
  const state = freshness(unit, hospitalDay());
  // The leading blank parts the words from the date, as JSX drops the line break between them.
  const words = { expired: ' Expired', soon: ' Expiring soon', fresh: '', unknown: '' }[state];
  return (
    <span className="bb-expiry" data-state={state}>
      {formatDay(dateOnly(unit.expiryDate))}
      {words && <small>{words}</small>}
    </span>
  );
}

/** A bag with what has happened to it. */
export interface StockUnit extends BloodUnit {
  /**
   * `historiesOf` has no entry for a bag without a return, a reaction or an affected sibling, so
   * this stays undefined for it.
   */
  history?: UnitHistory;
}

/** What whoever gives it out has to know. */
export const historyText = ({ returned, reaction, sibling }: Partial<UnitHistory> = {}): string =>
  [
    reaction && `A patient reacted to it: ${reaction.replaceAll('\n', '; ')}.`,
    sibling && `A patient reacted to ${sibling} of the same donation.`,
    returned && `Returned: ${returned}.`,
  ]
    .filter(Boolean)
    .join(' ');

const volume = ({ volumeMl }: BloodUnit) => {
  // Only an unknown amount becomes a dash; an amount of 0 would read "0 mL".
  const amount = asNumber(volumeMl);
  return amount === undefined ? '—' : `${amount} mL`;
};

const number: Column<BloodUnit> = { id: 'number', title: 'Unit Number', value: unitName, whole: true };
const group: Column<BloodUnit> = {
  id: 'group',
  title: 'Blood Group',
  // The fallback stands inside `String`, or a missing group would become the word "undefined".
  value: unit => String(fromBloodGroupCode(unit.bloodGroup) ?? ''),
  cell: unit => <BloodGroup of={unit.bloodGroup} />,
};
const component: Column<BloodUnit> = {
  id: 'component',
  title: 'Component',
  value: unit => String(fromBloodComponentCode(unit.component) ?? '') || '—',
  whole: true,
};
const expiry: Column<BloodUnit> = {
  id: 'expiry',
  title: 'Expiry',
  value: unit => dayValue(unit.expiryDate),
  cell: unit => <Expiry unit={unit} />,
};
const status: Column<StockUnit> = {
  id: 'status',
  title: 'Status',
  value: unitStatus,
  cell: unit => (
    <span className="lab-two">
      <BLOOD_UNIT_STATUSES.Badge of={unitStatus(unit)} />
      {unit.history && <small className="bb-doubt">{historyText(unit.history)}</small>}
    </span>
  ),
};

const collected: Column<BloodUnit> = dayColumn('collected', 'Collected', unit =>
  dateOnly(unit.collectionDate),
);
const place: Column<BloodUnit> = { id: 'place', title: 'Place', value: unit => unit.storageLocation || '—' };

export const stockColumns: Column<StockUnit>[] = [
  number,
  group,
  {
    ...component,
    // Only the cell is added: the column's value stays the component alone, without the volume.
    cell: unit => (
      <span className="lab-two">
        <span>{component.value?.(unit) as string}</span>
        <small>{volume(unit)}</small>
      </span>
    ),
  },
  collected,
  expiry,
  place,
  status,
];
/** A file has each in a column of its own. */
export const exportedStock: Column<StockUnit>[] = [
  number,
  group,
  component,
  { id: 'volume', title: 'Volume', value: volume },
  collected,
  expiry,
  place,
  status,
];
