/*
 * Lists a nurse's handovers in a table that offers at most one next step in a row, and opens the
 * full text of one in a dialog. Acknowledging tells the server first, then hands the row to
 * followTakeOver, and what that returns is shown by TakenOverDialogs. A handover that went to the
 * wrong nurse is written again in a form that starts from the old one. The status tag and the list
 * of facts are exported, so that other views show a handover in the same way.
 */
import { Button, Text } from '@mantine/core';
import { useState } from 'react';
import { asText, idOf } from '#core/kit/answers';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { type Handover, handoverService } from '../services/handoverService';
import { identifiersOf } from '../tasks/nurseTasks';
import { HandoverNoteOf } from './HandoverNoteOf';
import {
  canChangeNurse,
  handoverPatient,
  handoverState,
  handoverSummary,
  handoverTimeText,
  incomingNurseOf,
  isAcknowledged,
  isGivenTo,
  isPending,
  isReturned,
  isWithdrawn,
  outgoingNurseOf,
  toldAgain,
} from './historyRules';
import { handoverPatientId } from './patientsOutside';
import { TakenOverDialogs } from './TakenOverDialogs';
import { followTakeOver, type TakenOver } from './takeOver';
import './handover.css';

/** Whether the patient was taken over. */
export function HandoverStatus({ of }: { of: Handover }) {
  // The order decides where more than one check would hold: acknowledged goes before withdrawn,
  // and withdrawn before returned. Whatever is none of the three is shown as pending.
  if (isAcknowledged(of)) return <Tag color="info">Acknowledged</Tag>;
  if (isWithdrawn(of))
    return <Tag title="Handed over to somebody else instead, or the patient has left">Withdrawn</Tag>;
  const incoming = incomingNurseOf(of);
  return isReturned(of) ? (
    <Tag color="critical" title={`${incoming} is not here to take over: hand over to somebody else`}>
      Returned
    </Tag>
  ) : (
    <Tag color="warning" title={`Awaiting ${incoming}`}>
      Pending
    </Tag>
  );
}

/**
 * `value` gives the plain content of a cell and `cell` only how it is drawn. Where both are set
 * they rest on the same row data, so a change to one usually needs the other.
 */
const columns: Column<Handover>[] = [
  { id: 'number', title: 'Number', value: row => asText(row.handoverNumber) || '--' },
  { id: 'time', title: 'Date and time', value: handoverTimeText, sortable: false },
  { id: 'patient', title: 'Patient', value: handoverPatient, whole: true },
  {
    id: 'nurse',
    title: 'Incoming nurse',
    width: 120,
    value: incomingNurseOf,
    // Lets a long name wrap within the 120 px of its column.
    cell: row => <span style={{ whiteSpace: 'normal' }}>{incomingNurseOf(row)}</span>,
  },
  {
    id: 'summary',
    title: 'Summary',
    width: 260,
    value: handoverSummary,
    // Two lines at most in the table; the title attribute carries the whole text.
    cell: row => (
      <Text size="sm" lineClamp={2} style={{ whiteSpace: 'normal' }} title={handoverSummary(row)}>
        {handoverSummary(row)}
      </Text>
    ),
  },
  {
    id: 'status',
    title: 'Status',
    value: handoverState,
    cell: row => <HandoverStatus of={row} />,
  },
];

/** What a nurse was given and has given on. */
export function HandoverHistory({ user }: { user: StoredSessionUser }) {
  const nurseId = idOf(user);
  const own = identifiersOf(user);
  // Holds the id alone: the details are loaded fresh and not taken from the row.
  const [open, setOpen] = useState<string>();
  /** Given to a nurse who is not to have them. */
  const [wrong, setWrong] = useState<Handover>();
  // No status is asked for, so handovers that are settled stay in the list. A change announced as
  // "handover" is what `changes` listens for.
  const handovers = useLoaded({
    remember: 'nursing.handovers',
    choice: [nurseId],
    changes: ['handover'],
    load: signal => handoverService.getMyHandovers(nurseId, undefined, signal),
  });
  const [after, setAfter] = useState<TakenOver>();
  const acknowledge = useAction(
    async (row: Handover) => {
      // Has to succeed before the next line: if the server refuses, nothing is asked about a
      // patient who was not taken over.
      await handoverService.acknowledge(idOf(row));
      // followTakeOver takes a list, since the inbox takes over several at once; here it is one
      // row.
      setAfter(await followTakeOver(user, [row]));
    },
    { reload: handovers, done: 'Handover acknowledged' },
  );
  return (
    <PageCard title="Handovers" flush>
      <ActionError of={acknowledge} />
      <Loaded from={handovers} failed="The handovers could not be loaded." empty="No handovers yet">
        {rows => (
          <div className="ho-history">
            <DataTable
              name="nursing.handovers"
              label="Handovers"
              rows={rows}
              columns={columns}
              pageSize={15}
              onOpen={row => setOpen(idOf(row))}
              openLabel="View Details"
              next={row => {
                // Acknowledging goes before changing the nurse, so a pending row given to her
                // offers only that. A row that fits neither gets no button.
                if (isPending(row) && isGivenTo(row, own))
                  return {
                    label: 'Acknowledge',
                    disabled: acknowledge.busy,
                    // One action serves the whole table: while it runs, the button is disabled in
                    // each row that has it, not just in the one pressed.
                    onClick: () => void acknowledge.run(row),
                  };
                // Opens the form with the old handover's patient, ward and text; nothing is
                // changed until that form is sent.
                return canChangeNurse(row, own)
                  ? { label: 'Change nurse', onClick: () => setWrong(row) }
                  : undefined;
              }}
            />
          </div>
        )}
      </Loaded>
      {after && <TakenOverDialogs of={after} onClose={() => setAfter(undefined)} />}
      {wrong && (
        <HandoverNoteOf
          patient={{ ...wrong.patient, _id: handoverPatientId(wrong), name: wrong.patientName }}
          user={user}
          written={toldAgain(wrong)}
          wardId={asText(wrong.wardId) || undefined}
          onClose={() => setWrong(undefined)}
        />
      )}
      {open && <HandoverDetails id={open} onClose={() => setOpen(undefined)} />}
    </PageCard>
  );
}

function HandoverDetails({ id, onClose }: { id: string; onClose: () => void }) {
  // Keyed by id, so another id loads another record. Until the answer is there the dialog is
  // titled "Handover" and has no subtitle.
  const handover = useLoaded({ choice: [id], load: signal => handoverService.getById(id, signal) });
  const row = handover.data;
  return (
    <Dialog
      title={row ? handoverPatient(row) : 'Handover'}
      sub={row && `${asText(row.handoverNumber)} · ${handoverTimeText(row)}`}
      onClose={onClose}
      foot={<Button onClick={onClose}>Close</Button>}
    >
      <Loaded from={handover} failed="Could not load handover details">
        {shown => (
          <>
            <FactList
              facts={[
                ['From', outgoingNurseOf(shown)],
                ['To', incomingNurseOf(shown)],
              ]}
            />
            <HandoverFacts of={shown} />
          </>
        )}
      </Loaded>
    </Dialog>
  );
}

/** What one nurse tells the other. */
export const HandoverFacts = ({ of }: { of: Handover }) => (
  <FactList
    facts={(
      [
        ['Situation', asText(of.situation)],
        ['Background', asText(of.background)],
        ['Assessment', asText(of.assessment) || handoverSummary(of)],
        ['Recommendations', asText(of.recommendations)],
        ['Outstanding', asText(of.actionItems)],
        ['For the whole shift', asText(of.overallSummary)],
        [
          'Acknowledged',
          isAcknowledged(of) &&
            [
              asText(of.acknowledgedByName),
              asText(of.acknowledgedAt) && handoverTimeText({ handoverTime: asText(of.acknowledgedAt) }),
            ]
              .filter(Boolean)
              .join(', '),
        ],
      ] as const
    ).map(([label, text]) => [label, text, true])}
  />
);
