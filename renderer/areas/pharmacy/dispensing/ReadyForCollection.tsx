/*
 * Lists what was dispensed and not yet collected, with how long each item has waited. The service
 * returns the whole list, and the search and the waiting-time tabs then narrow it on the client.
 * Collecting and notifying run through useCollect, which gets the register along so that it can
 * bring the list up to date. An item marked with staysHere is offered neither of these two steps.
 */
import { useState } from 'react';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { Tag } from '#ui/badges/Tag';
import { ActionErrors } from '#ui/data/ActionError';
import { EmptyState } from '#ui/feedback/EmptyState';
import { ViewTabs } from '#ui/page/ViewTabs';
import { patientColumn } from '#ui/table/columns';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { type FilteredHere, useRegister } from '#ui/table/useRegister';
import { PatientMessagesDialog } from '../messages/PatientMessagesDialog';
import { countText } from '../services/countedUnits';
import type { HandedOut } from '../services/handedOut';
import { pharmacyService } from '../services/pharmacyService';
import { bucketOf, daysWaiting, UNCOLLECTED_AGING_BUCKETS } from './collectionRules';
import { Moment } from './Moment';
import { useCollect } from './useCollect';

const columns: Column<HandedOut>[] = [
  patientColumn(row => row.person),
  { id: 'rx', title: 'Rx ID', value: row => row.rxId },
  {
    id: 'medicine',
    title: 'Medication',
    value: row => row.medication,
    whole: true,
    cell: row => (
      <>
        {row.medication} {row.staysHere && <Tag color="critical">{row.staysHere}</Tag>}
      </>
    ),
  },
  { id: 'quantity', title: 'Qty', value: row => row.quantity && countText(row.quantity, row.unit) },
  {
    id: 'at',
    title: 'Dispensed At',
    value: row => row.dispensedAt,
    cell: row => <Moment of={row.dispensedAt} />,
  },
  {
    id: 'aging',
    title: 'Aging',
    value: row => daysWaiting(row),
    align: 'left',
    // Without a readable date days is undefined, yet bucketOf still answers "recent" because it
    // counts a missing age as 0. Hence the test on days itself, which gives a dash. An item of 5
    // days falls in "moderate" and shows "5d" in the warning colour.
    cell: row => {
      const days = daysWaiting(row);
      const bucket = UNCOLLECTED_AGING_BUCKETS.find(each => each.value === bucketOf(row));
      return days === undefined ? '—' : <Tag color={bucket?.color}>{days}d</Tag>;
    },
  },
  {
    id: 'notified',
    title: 'Notified',
    value: row => row.notifiedAt,
    cell: row => <Moment of={row.notifiedAt} />,
  },
];

const FILTERS = { bucket: 'all' };
/**
 * The search runs over these four texts joined by spaces, so the dispensing number can be searched
 * for although no column shows it. An item without a readable date is found under "all" and
 * "recent".
 */
const HERE: FilteredHere<HandedOut, typeof FILTERS> = {
  textOf: row => `${row.patient} ${row.medication} ${row.rxId} ${row.dispensingNumber}`,
  fits: (row, { bucket }) => bucket === 'all' || bucketOf(row) === bucket,
};

/**
 * The query is ignored on purpose: filtering is left to HERE, and the tab counts need the items of
 * every bucket.
 */
const load = async (_query: object, signal?: AbortSignal) => ({
  rows: await pharmacyService.getUncollected(signal),
});

/** What was dispensed and still lies at the counter. */
export function ReadyForCollection({ user }: { user: StoredSessionUser }) {
  const register = useRegister({
    name: 'pharmacy collection',
    load,
    filters: FILTERS,
    here: HERE,
    size: 25,
    changes: ['dispensing-queue', 'dispensing'],
  });
  const { collect, notify, isCollecting, waits, errors } = useCollect(user, [register]);
  // The item whose patient is being written to; the messages dialog is open as long as it is set.
  const [addressed, write] = useState<HandedOut>();
  const all = register.loaded.data?.rows;
  // Undefined until the list has arrived, so that the tabs get no count instead of a misleading 0.
  const count = (bucket: string) => all?.filter(row => bucketOf(row) === bucket).length;
  // The shape in which useCollect takes an item, with the full row kept under bag.
  const item = (row: HandedOut) => ({
    dispensingId: row.id,
    rxId: row.rxId,
    patient: row.patient,
    bag: row,
  });
  return (
    <div className="dq-collection">
      <ActionErrors of={errors} />
      <Register
        of={register}
        label="Ready for Collection"
        columns={columns}
        people
        search="Search patient, medicine or Rx ID…"
        late={row => bucketOf(row) === 'overdue'}
        next={row =>
          row.staysHere
            ? undefined
            : {
                label: isCollecting(row.id) ? 'Collecting…' : 'Mark Collected',
                disabled: !row.id || waits.collect,
                // The label follows this one item, while the lock follows waits.collect. An item
                // with no id can be neither collected nor notified, as both calls go by that id.
                onClick: () => collect(item(row)),
              }
        }
        actions={row => [
          !row.staysHere && {
            label: row.notifiedAt ? 'Re-notify' : 'Notify',
            disabled: !row.id || waits.notify,
            // May be repeated: a notifiedAt only changes the label to "Re-notify" and doesn't
            // block the step.
            onClick: () => notify(row.id),
          },
          row.patientId !== '' && { label: 'Messages to the patient', onClick: () => write(row) },
        ]}
        empty={
          <EmptyState
            type="prescription"
            size="small"
            title="No Items Awaiting Collection"
            description="All dispensed items have been collected."
          />
        }
      >
        <ViewTabs
          label="How long it waits"
          options={[
            { value: 'all', label: 'All', count: all?.length },
            ...UNCOLLECTED_AGING_BUCKETS.map(({ value, label }) => ({ value, label, count: count(value) })),
          ]}
          {...register.field('bucket')}
        />
      </Register>
      {addressed && (
        <PatientMessagesDialog
          patient={{ ...addressed.person, _id: addressed.patientId }}
          onClose={() => write(undefined)}
        />
      )}
    </div>
  );
}
