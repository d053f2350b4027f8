/*
 * Lists what the pharmacy has handed out, page by page, and lets a waiting bag be collected or its
 * patient notified. Rows pass through the loader, which puts the user's name where their own id
 * stood, and then through the fixed columns. One status rule decides both the tag on a row and
 * whether it offers any action. Collecting and notifying share one hook, which is given the
 * register and supplies the waiting states and errors.
 */
import { formatDateTime, parseMoment } from '#core/kit/dates';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { Tag } from '#ui/badges/Tag';
import { ActionErrors } from '#ui/data/ActionError';
import { patientColumn, twoLines } from '#ui/table/columns';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { useRegister } from '#ui/table/useRegister';
import { countText } from '../services/countedUnits';
import type { HandedOut } from '../services/handedOut';
import { pharmacyService } from '../services/pharmacyService';
import { historyStatus } from './collectionRules';
import { Moment } from './Moment';
import { useCollect } from './useCollect';

/**
 * Matches a dashed hexadecimal id that starts with eight digits, or one of exactly 24 hexadecimal
 * digits, in either case.
 */
const LIKE_ID = /^[0-9a-f]{8}-[0-9a-f-]+$|^[0-9a-f]{24}$/i;
/**
 * A bare id is cut to its end: 64b7f0c2a1d3e4f5a6b7c8d9 becomes …b7c8d9. Anything else is taken
 * for a name and shown whole.
 */
const byWhom = ({ dispensedBy }: HandedOut) =>
  LIKE_ID.test(dispensedBy) ? `…${dispensedBy.slice(-6)}` : dispensedBy;

const columns: Column<HandedOut>[] = [
  patientColumn(row => row.person),
  { id: 'order', title: 'Order ID', value: row => row.rxId },
  {
    id: 'medicine',
    title: 'Medication',
    // The value is the medicine alone; the reasons for overriding an allergy or an early date
    // appear only in the second line of the cell.
    value: row => row.medication,
    cell: twoLines(
      row => row.medication,
      ({ allergyOverrideReason: why, overrideReason: early }) =>
        [why && `Against an allergy: ${why}`, early && `Before it was due: ${early}`]
          .filter(Boolean)
          .join(' · '),
    ),
    whole: true,
  },
  { id: 'quantity', title: 'Qty', value: row => row.quantity && countText(row.quantity, row.unit) },
  { id: 'by', title: 'Dispensed By', value: byWhom },
  {
    id: 'at',
    title: 'Date',
    value: row => parseMoment(row.dispensedAt),
    cell: row => <Moment of={row.dispensedAt} />,
  },
  {
    id: 'status',
    title: 'Status',
    value: row => historyStatus(row).label,
    cell: row => {
      const { label, color } = historyStatus(row);
      return <Tag color={color}>{label}</Tag>;
    },
  },
];

/**
 * After two messages the hint ends in "· 2 sent"; a missing count or a zero leaves that part out.
 */
const notifiedText = ({ notifiedAt, notificationCount }: HandedOut) =>
  notifiedAt
    ? `Last notified ${formatDateTime(notifiedAt)}${notificationCount ? ` · ${notificationCount} sent` : ''}`
    : 'Notify the patient that this is ready';

/** Everything that this pharmacy has handed out, the latest first. */
export function DispensingHistory({ user }: { user: StoredSessionUser }) {
  const register = useRegister({
    name: 'pharmacy history',
    load: async (query, signal) => {
      const page = await pharmacyService.getAllDispensingHistory(query, signal);
      // The session user can carry an id under either key, so a row counts as their own when it
      // matches one of them.
      const own = [user.id, user._id];
      return {
        ...page,
        rows: page.rows.map(row =>
          own.includes(row.dispensedBy) ? { ...row, dispensedBy: user.name || 'You' } : row,
        ),
      };
    },
    size: 20,
    ordered: true,
    changes: ['dispensing'],
  });
  const { collect, notify, waits, errors } = useCollect(user, [register]);
  return (
    <>
      <ActionErrors of={errors} />
      <Register
        of={register}
        label="Dispensing history"
        columns={columns}
        people
        search="Patient, medicine or order"
        exportAs="dispensing-history"
        next={row => {
          // A row without an id cannot be addressed, and one that is no longer waiting has nothing
          // left to collect. The actions further down follow the same condition.
          if (!row.id || !historyStatus(row).isWaiting) return undefined;
          // Collecting takes the whole row along as the bag, whereas notifying needs the id alone.
          const item = { dispensingId: row.id, rxId: row.rxId, patient: row.patient, bag: row };
          return { label: 'Collect', disabled: waits.collect, onClick: () => collect(item) };
        }}
        actions={row =>
          row.id && historyStatus(row).isWaiting
            ? [
                {
                  label: 'Notify',
                  hint: notifiedText(row),
                  disabled: waits.notify,
                  onClick: () => notify(row.id),
                },
              ]
            : []
        }
        empty="Nothing was dispensed yet"
      />
    </>
  );
}
