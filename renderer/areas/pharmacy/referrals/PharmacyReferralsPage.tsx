/*
 * Shows the referrals of one direction in a register, with tiles, a side panel for the opened one
 * and a dialog for sending another. `load` turns each order of the server into a row, and table
 * and panel both work on those rows. The tiles draw on two reads, the summary and the counts that
 * come with the list, so whatever changes a referral has to reload both. Direction and tab are
 * filters of the register, and the tiles, the empty text and the open panel all follow them.
 */
import { Button, Text } from '@mantine/core';
import { IconSend } from '@tabler/icons-react';
import { useState } from 'react';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { readAllPages } from '#core/kit/allPages';
import { type Fields, idOf } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Below } from '#ui/data/Below';
import { useLoaded } from '#ui/data/useLoaded';
import { StatusActions } from '#ui/dialogs/StatusActions';
import { useStatusActions } from '#ui/dialogs/useStatusActions';
import { EmptyState } from '#ui/feedback/EmptyState';
import { FactList } from '#ui/page/FactList';
import { PageHeader } from '#ui/page/PageHeader';
import { SidePanel, useSidePanel, WithSidePanel } from '#ui/page/SidePanel';
import { ViewTabs } from '#ui/page/ViewTabs';
import { AllergyNote } from '#ui/people/AllergyNote';
import { BelowHead } from '#ui/people/BelowHead';
import { PatientWarningTags } from '#ui/people/PatientWarningTags';
import { patientName } from '#ui/people/patientFacts';
import { identityFacts } from '#ui/people/patientIdentity';
import { patientColumn } from '#ui/table/columns';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { type RegisterQuery, useRegister } from '#ui/table/useRegister';
import { pharmacyService } from '../services/pharmacyService';
import { ReferOutModal } from './ReferOutModal';
import {
  daysAgoText,
  holdsText,
  type PharmacyReferralRow,
  pendingFirst,
  type ReferralDirection,
  referralDay,
  referralFigures,
  referralRowOf,
} from './referralRows';
import { REFERRAL_STEPS, STEP_HINTS } from './referralSteps';
import { referralTiles } from './referralTiles';
import {
  PICKUP_PREFERENCE_OPTIONS,
  REFER_OUT_REASONS,
  REFERRAL_URGENCY_OPTIONS,
  wordOf,
} from './referralWords';
import './referrals.css';

type Row = PharmacyReferralRow;

const STATES: Readonly<Record<string, readonly [word: string, color: string]>> = {
  pending: ['Awaiting decision', 'warning'],
  sent: ['Awaiting confirmation', 'info'],
  accepted: ['Accepted', 'info'],
};
/**
 * Whatever status isn't listed in `STATES` is shown as rejected, so a new status needs an entry
 * there.
 */
const stateOf = ({ status }: Row) => STATES[status] ?? ['Rejected', 'urgent'];

/**
 * Routine and unknown urgency both give an empty text, which the medicine cell filters out, so
 * only an unusual urgency is drawn.
 */
const urgencyOf = ({ referralUrgency }: Row) =>
  referralUrgency && referralUrgency !== 'routine' ? wordOf(REFERRAL_URGENCY_OPTIONS, referralUrgency) : '';

const columns: Column<Row>[] = [
  {
    id: 'facility',
    title: 'Hospital',
    value: row => row.facility,
    cell: row => (
      <span className="ref-cell">
        {row.facility}
        <small>
          {[row.referralNumber, row.orderNumber, row.facilityLocation].filter(Boolean).join(' · ')}
        </small>
      </span>
    ),
  },
  patientColumn(row => row.person),
  {
    id: 'medicine',
    title: 'Medicine',
    value: row => row.medication,
    // The small line depends on what is known: a referral with a reason shows that and its
    // urgency, otherwise the details of the medicine stand there, and failing those the
    // prescriber.
    cell: row => (
      <span className="ref-cell">
        {row.medication}
        <small>
          {row.referralReason
            ? [wordOf(REFER_OUT_REASONS, row.referralReason), urgencyOf(row)].filter(Boolean).join(' · ')
            : row.medicationMeta || (row.prescriber && `Prescribed by ${row.prescriber}`)}
        </small>
      </span>
    ),
  },
  {
    id: 'date',
    title: 'Prescribing date',
    value: row => row.date,
    // `|| undefined` leaves the `data-late` attribute out altogether for a row that isn't overdue.
    // With false, React would write `data-late="false"`, and a style that asks only for the
    // attribute would match it.
    cell: row => (
      <span className="ref-cell">
        {referralDay(row)}
        <small data-late={row.isOverdueForAck || undefined}>
          {daysAgoText(row.date)}
          {row.isOverdueForAck && (
            <span
              title={
                row.ackTargetMinutes
                  ? `Not acknowledged within ${row.ackTargetMinutes} min`
                  : 'Acknowledgement overdue'
              }
            >
              {' '}
              · Ack overdue
            </span>
          )}
          {row.acknowledgedAt && (
            <span title={`Acknowledged ${formatDateTime(row.acknowledgedAt)}`}> · Acknowledged</span>
          )}
        </small>
      </span>
    ),
  },
  {
    id: 'state',
    title: 'Decision',
    value: row => stateOf(row)[0],
    // A reason takes the place of who decided and when; the side panel shows all of them.
    cell: row => (
      <span className="ref-cell">
        <span>
          <Tag color={stateOf(row)[1]}>{stateOf(row)[0]}</Tag>
        </span>
        <small>
          {row.reason ||
            [row.decidedBy, row.decidedAt && formatDateTime(row.decidedAt)].filter(Boolean).join(' · ')}
        </small>
      </span>
    ),
  },
];

/** Beside an open referral, which tells the rest. */
const besideOpen = columns.filter(({ id }) => ['patient', 'medicine', 'date'].includes(id));

/**
 * Both the starting filters and the type of the query. The cast keeps `direction` open to the
 * other side, as `load` and the tabs need.
 */
const FILTERS = { direction: 'inbound' as ReferralDirection, tab: 'all' };

/**
 * Answers one page of rows in the shape of the server's answer, so that `counts` and the other
 * fields beside the rows reach the page. The reader takes page and size as arguments, which lets
 * the same function serve one page or, through `readAllPages`, the whole list.
 */
async function load(query: RegisterQuery<typeof FILTERS>, signal?: AbortSignal) {
  const { direction = 'inbound', tab, page, limit, search = '' } = query;
  const read = (at: number, many: number) =>
    pharmacyService.getReferredOrders(at, many, tab, direction, signal);
  // Read even for a search, since the result is spread from this answer and takes everything but
  // `rows` and `total` from it.
  const found = await read(page, limit);
  // Servers don't search here, so a search looks through the whole list.
  const all = search ? (await readAllPages<Fields>(read)).rows : found.rows;
  const rows = all.map(order => referralRowOf(order, direction)).filter(row => holdsText(row, search));
  // Without a search the server has cut the page already, so pending referrals come first only
  // within that page.
  if (!search) return { ...found, rows: pendingFirst(rows) };
  // Sorted before it is cut, so the pending ones lead over all pages of a search. With 45 matches
  // and 20 a page, page 2 takes rows 20 to 39 and page 3 the last 5; `total` has to be 45 and not
  // the server's number, or the pages wouldn't fit the matches.
  return { ...found, rows: pendingFirst(rows).slice((page - 1) * limit, page * limit), total: rows.length };
}

/** Prescriptions that other pharmacies hand to this one, and those that it has handed on. */
export function PharmacyReferralsPage() {
  const [isSending, setIsSending] = useState(false);
  const register = useRegister({
    name: 'pharmacy referrals',
    load,
    filters: FILTERS,
    tabs: ['direction', 'tab'],
    size: 20,
    ordered: true,
    changes: ['referred-orders', 'medications', 'orders'],
  });
  const panel = useSidePanel(register);
  const summary = useLoaded({
    load: signal => pharmacyService.getReferralSummary(signal),
    changes: ['referred-orders', 'medications'],
  });
  // Handed to the row actions, the panel and the send dialog alike, so that the list and the
  // figures of the tiles are read again together.
  const reload = [register, summary];
  const steps = useStatusActions<Row>({ about: row => `${row.patientName} · ${row.medication}`, reload });
  // The hints are found by the label of a step, so a label that is changed in `REFERRAL_STEPS` has
  // to be changed in `STEP_HINTS` too.
  const stepsOf = (row: Row) =>
    steps.rowActions(row, REFERRAL_STEPS).map(step => ({ ...step, hint: STEP_HINTS[step.label] }));
  const { direction, tab } = register.filters;
  const counts = register.loaded.data?.counts;
  const figures = summary.data && referralFigures(summary.data, counts);
  // The panel remembers its row when the direction changes. A row of the other side is ignored
  // here, or an inbound referral would stay open beside the outbound list.
  const shown = panel.open?.direction === direction ? panel.open : undefined;
  // Prefers the row as last loaded, so the panel shows the new state after a decision. A referral
  // that has left the page or the tab is no longer found, and the panel goes on with the row as it
  // was opened.
  const open = shown && (register.rows.find(row => row.id === shown.id) ?? shown);
  const isInbound = direction === 'inbound';
  // The panel is keyed by the referral, so opening another one mounts it afresh and carries no
  // state over. The first step of a row becomes its `next` and the others its `actions`; both cut
  // the same list, so no step shows up twice. After sending, the register moves to all outbound
  // referrals, where the new one belongs.
  return (
    <>
      <PageHeader title="Referrals">
        <Button
          leftSection={<IconSend size={16} />}
          title="Refer a prescription to another pharmacy"
          onClick={() => setIsSending(true)}
        >
          Send Referral
        </Button>
      </PageHeader>
      <ActionError of={steps} />
      <WithSidePanel
        panel={open && <ReferralPanel key={open.id} row={open} reload={reload} onClose={panel.close} />}
      >
        <Register
          of={register}
          label="Referrals"
          columns={open ? besideOpen : columns}
          people
          search="Search hospital, patient, or medicine"
          tiles={referralTiles(figures, Boolean(summary.error), { direction, tab }, register.set)}
          late={row => row.isOverdueForAck}
          part={row => (isInbound && row.status !== 'pending' ? 'Decided' : '')}
          empty={
            <EmptyState
              size="small"
              title={isInbound ? 'No Referred Orders' : 'No Outbound Referrals'}
              description={
                isInbound
                  ? `No ${tab === 'all' ? '' : `${tab} `}referred orders found.`
                  : 'Prescriptions you refer out to another pharmacy appear here.'
              }
            />
          }
          onOpen={panel.show}
          openLabel=""
          openKey={open?.id}
          next={row => stepsOf(row)[0]}
          actions={row => stepsOf(row).slice(1)}
        >
          <ViewTabs
            label="Direction"
            options={[
              {
                value: 'inbound',
                label: 'Inbound Referrals',
                count: counts?.pending,
                color: 'warning',
                hint: 'Awaiting decision',
              },
              { value: 'outbound', label: 'Outbound Referrals' },
            ]}
            value={direction}
            // What still waits is asked for by a tile of its own, which nobody sees pressed on the other side.
            onChange={chosen => register.set({ direction: chosen, tab: 'all' })}
          />
        </Register>
        <Below of={[register.loaded]}>
          <Text size="xs" c="dimmed" mt="xs">
            Every decision records the pharmacist, the timestamp, and the reason given.
          </Text>
        </Below>
      </WithSidePanel>
      {steps.dialog}
      {isSending && (
        <ReferOutModal
          reload={reload}
          onSent={() => register.set({ direction: 'outbound', tab: 'all' })}
          onClose={() => setIsSending(false)}
        />
      )}
    </>
  );
}

interface ReferralPanelProps {
  row: Row;
  reload: readonly { reload: () => Promise<void> }[];
  onClose: () => void;
}

/**
 * Tells everything about one referral and offers the same steps as its row in the table. Allergies
 * are read for the patient of the row, apart from the register, and have a retry of their own.
 */
function ReferralPanel({ row, reload, onClose }: ReferralPanelProps) {
  const yes = (shared: boolean) => (shared ? 'Yes' : 'No');
  const { allergies, onRetry } = usePatientAllergies(row.person);
  return (
    <SidePanel
      title={row.medication}
      sub={`${patientName(row.person)} · ${identityFacts(row.person).join(' · ')}`}
      onClose={onClose}
      foot={
        <StatusActions
          of={row}
          actions={REFERRAL_STEPS}
          about={`${row.patientName} · ${row.medication}`}
          reload={reload}
        />
      }
    >
      <AllergyNote state={allergies} onRetry={onRetry} />
      <PatientWarningTags patient={row.person} />
      <BelowHead patientId={idOf(row.person)}>
        <FactList
          facts={[
            [row.direction === 'inbound' ? 'From' : 'To', row.facility],
            ['Referral', [row.referralNumber, row.orderNumber].filter(Boolean).join(' · ')],
            ['As prescribed', row.medicationMeta, true],
            ['Prescriber', row.prescriber],
            ['Reason', row.referralReasonNote || wordOf(REFER_OUT_REASONS, row.referralReason)],
            ['Urgency', wordOf(REFERRAL_URGENCY_OPTIONS, row.referralUrgency)],
            ['Pickup', wordOf(PICKUP_PREFERENCE_OPTIONS, row.referralPickup)],
            ['Sent', row.date && formatDateTime(row.date)],
            ['Acknowledged', row.acknowledgedAt && formatDateTime(row.acknowledgedAt)],
            ['Patient told', yes(row.patientNotified)],
            ['Allergies and medicines shared', yes(row.sharedAllergies)],
            ['Clinical notes shared', yes(row.sharedNotes)],
            [
              'Decided',
              [row.decidedBy, row.decidedAt && formatDateTime(row.decidedAt)].filter(Boolean).join(', '),
            ],
            ['Answer', row.reason, true],
            ['Note', row.referralNote, true],
          ]}
        />
      </BelowHead>
    </SidePanel>
  );
}
