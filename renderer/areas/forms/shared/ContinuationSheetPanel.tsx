/*
 * Shows one patient's continuation sheet as a table of threads, an entry with its addenda beneath
 * it, and takes new entries, addenda and sign-offs. The exported panel settles on a patient and
 * admission and mounts an inner sheet for that pair, which loads the threads and holds what is
 * being typed. The inner sheet reports unsaved text upwards, and the panel hands that to the hook
 * that settles the patient. Signing, adding an entry and adding an addendum are separate actions,
 * each given the loaded sheet to reload. The designation typed in the lower form is shared by new
 * entries and addenda, so neither can be saved while it is blank.
 */
import { Button, Group, Table, Text, Textarea, TextInput } from '@mantine/core';
import { type FormEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { timeNow } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { keptTyping, useKeptTyping } from '#ui/dialogs/keptTyping';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { clinicalFormsService, FORM_ENTRY_CHANGES, type FormPatient } from '../services/clinicalFormsService';
import { SheetFrame } from './SheetFrame';
import { type ContinuationEntry, type SheetThread, sheetTime, signOffText, threadsOf } from './sheetRules';
import { useSettledPatient } from './useSettledPatient';

/**
 * `currentUserId` is compared with an entry's `authorId` to decide who is offered sign-off.
 * `readOnly` takes away the entry form and the sign-off and addendum buttons, while the threads
 * stay readable.
 */
export interface ContinuationSheetPanelProps {
  patientId: string;
  admissionId?: string;
  currentUserId?: string;
  readOnly?: boolean;
}

const CODE = 'CONTINUATION_SHEET';
const CUT = 'Showing the most recent entries only — narrow by date to see the rest.';

/** The running notes of every clinician: dated, signed off and never rewritten, only added to. */
export function ContinuationSheetPanel(props: ContinuationSheetPanelProps) {
  // Held here and not in `Sheet`, because the flag is needed to settle the patient before `Sheet`
  // gets its key.
  const [unsaved, setUnsaved] = useState(false);
  const { patientId, admissionId } = useSettledPatient(props, unsaved);
  if (!patientId) return null;
  // An empty `admissionId` leaves the property out altogether, so the requests built by spreading
  // `patient` carry no such key.
  const patient = { patientId, ...(admissionId && { admissionId }) };
  // The key remounts the sheet when the patient or admission changes. Without it a half-written
  // note or an open addendum would stay on screen under the next patient, as the state below is
  // set up once per mount.
  return <Sheet key={`${patientId} ${admissionId}`} {...props} patient={patient} onUnsaved={setUnsaved} />;
}

/** What somebody went on writing while the note before it was saved. */
const writtenSince = (now: string, saved: string) =>
  now.startsWith(saved) ? now.slice(saved.length).trimStart() : now;

/**
 * The state with no addendum box open: `to` holds the id of the entry being added to, and here it
 * names none.
 */
const NO_ADDENDUM = { to: '', text: '' };

/**
 * Both requests share one signal and run side by side. The entries are essential, so their failure
 * rejects the whole load; a failed context becomes null and the sheet is still shown.
 */
async function loadSheet(patient: FormPatient, signal: AbortSignal) {
  const [entries, context] = await Promise.all([
    clinicalFormsService.listEntries<ContinuationEntry>(CODE, patient, signal),
    clinicalFormsService.getContext(CODE, patient, signal).catch(() => null),
  ]);
  return { threads: threadsOf(entries.rows), isCut: entries.meta.truncated === true, context };
}

interface SheetProps extends Omit<ContinuationSheetPanelProps, 'patientId' | 'admissionId'> {
  patient: FormPatient;
  onUnsaved: (isUnsaved: boolean) => void;
}

/**
 * Holds the drafts and the three actions for one patient. It relies on being remounted for another
 * patient, as the drafts are not reset here.
 */
function Sheet({ patient, currentUserId, readOnly = false, onUnsaved }: SheetProps) {
  const sheet = useLoaded({
    choice: [patient.patientId, patient.admissionId],
    load: signal => loadSheet(patient, signal),
    changes: FORM_ENTRY_CHANGES,
    // Others write here too.
    every: 60_000,
  });
  const place = `continuation sheet ${patient.patientId}`;
  // The initialiser runs once per mount, so a draft kept earlier fills the fields at the start and
  // cannot overwrite later typing.
  const [kept] = useState(() => keptTyping<{ note: string; designation: string }>(place));
  const [designation, setDesignation] = useState(kept?.designation ?? '');
  const [note, setNote] = useState(kept?.note ?? '');
  // One addendum at a time for the whole sheet. Its text counts as unsaved but, unlike the note,
  // is not handed to `useKeptTyping`.
  const [addendum, setAddendum] = useState(NO_ADDENDUM);
  const noteBox = useRef<HTMLTextAreaElement>(null);
  // Spaces and line breaks alone do not count as unsaved writing.
  const isUnsaved = note.trim() !== '' || addendum.text.trim() !== '';
  useUnsaved(isUnsaved);
  // A blank note passes undefined, so a designation by itself is not kept as a draft.
  const forget = useKeptTyping(place, note.trim() ? { note, designation } : undefined);
  // Reported in an effect because it sets state in the parent, which must not happen while this
  // component renders.
  useEffect(() => onUnsaved(isUnsaved), [onUnsaved, isUnsaved]);

  // Without a connection it may reach the server hours later.
  const written = () => ({ authorDesignation: designation.trim(), entryDate: timeNow().toISOString() });
  // The entry's id is the action's first argument; the rows compare it with `sign.running?.[0]` to
  // put the spinner on the right button, while all sign-off buttons are disabled.
  const sign = useAction((id: string) => clinicalFormsService.signEntry(CODE, id), {
    failed: 'Could not sign the entry',
    reload: sheet,
  });
  // `note` stays the text as it was when this run began, even if the box is typed in while the
  // request is under way. The box is not locked during a save.
  const add = useAction(
    async () => {
      await clinicalFormsService.addEntry(CODE, {
        ...patient,
        content: note.trim(),
        ...written(),
      });
      // Reached after the server call has succeeded. If that call throws, both the kept draft and
      // the text in the box remain for another try.
      forget();
      // Takes off just what was saved: with "BP stable" saved and "BP stable. Review at six" now
      // in the box, ". Review at six" remains. If the beginning was changed meanwhile, the whole
      // text stays.
      setNote(now => writtenSince(now, note));
    },
    {
      failed: 'Could not save the entry',
      reload: sheet,
      // Puts the cursor back for the next entry, unless somebody is already in a text field, such
      // as an addendum box, and would lose their place.
      onDone: () => {
        if (!document.activeElement?.matches('input, textarea')) noteBox.current?.focus();
      },
    },
  );
  const saveAddendum = useAction(
    async () => {
      // Read before the request, since the box may be closed or moved to another entry until the
      // answer comes.
      const { to, text } = addendum;
      const entry = { patientId: patient.patientId, id: to };
      await clinicalFormsService.addAddendum(CODE, entry, { content: text.trim(), ...written() });
      // Three outcomes: the same box with nothing more typed closes; the same box with more text
      // stays open with the remainder; a box that now belongs to another entry is left as it is.
      setAddendum(now => {
        const rest = now.to === to ? writtenSince(now.text, text) : now.text;
        return rest || now.to !== to ? { to: now.to, text: rest } : NO_ADDENDUM;
      });
    },
    { failed: 'Could not add the addendum', reload: sheet },
  );
  // `noValidate` on the form turns off the browser's check of required fields, so blank text is
  // stopped here by the same two conditions that disable the button.
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (note.trim() && designation.trim()) void add.run();
  };

  // Stands for the first load alone. Once there is data or an error, `SheetFrame` takes over and
  // is given the state through `from`.
  if (!sheet.data && !sheet.error) return <p role="status">Loading continuation sheet…</p>;
  return (
    <SheetFrame
      formCode={CODE}
      patient={patient}
      title="Assessment and Management Record"
      note="Please state designation and sign off on all entries."
      warning={sheet.data?.isCut ? CUT : undefined}
      from={sheet}
      failed="Could not load the continuation sheet"
    >
      <ActionError of={sign} />
      <Table>
        <Table.Thead>
          <Table.Tr>
            <Table.Th w={150}>Dates</Table.Th>
            <Table.Th>Comments</Table.Th>
          </Table.Tr>
        </Table.Thead>
        <Table.Tbody>
          {sheet.data?.threads.length === 0 && (
            <Table.Tr>
              <Table.Td colSpan={2}>No entries on this sheet yet.</Table.Td>
            </Table.Tr>
          )}
          {sheet.data?.threads.map(thread => (
            <ThreadRow key={thread.entry.id} thread={thread}>
              {!readOnly && !thread.entry.isSigned && thread.entry.authorId === currentUserId && (
                <Button
                  size="compact-xs"
                  variant="default"
                  loading={sign.running?.[0] === thread.entry.id}
                  disabled={sign.busy}
                  onClick={() => sign.run(thread.entry.id)}
                >
                  Sign off
                </Button>
              )}
              {!readOnly && !thread.entry.isAddendum && (
                <Button
                  size="compact-xs"
                  variant="subtle"
                  onClick={() =>
                    setAddendum(
                      addendum.to === thread.entry.id ? NO_ADDENDUM : { to: thread.entry.id, text: '' },
                    )
                  }
                >
                  {addendum.to === thread.entry.id ? 'Cancel addendum' : 'Add addendum'}
                </Button>
              )}
              {addendum.to === thread.entry.id && (
                <div className="cs-form" style={{ flexBasis: '100%' }}>
                  <ActionError of={saveAddendum} />
                  <Textarea
                    aria-label="Addendum"
                    placeholder="Correction or addition — the original entry stays as written"
                    rows={2}
                    autoFocus
                    value={addendum.text}
                    onChange={event => setAddendum({ to: thread.entry.id, text: event.currentTarget.value })}
                  />
                  {addendum.text.trim() && !designation.trim() && (
                    <Text size="sm">State your designation below before saving.</Text>
                  )}
                  <Group justify="flex-end">
                    <Button
                      size="xs"
                      disabled={!addendum.text.trim() || !designation.trim() || saveAddendum.busy}
                      onClick={() => saveAddendum.run()}
                    >
                      Save addendum
                    </Button>
                  </Group>
                </div>
              )}
            </ThreadRow>
          ))}
        </Table.Tbody>
      </Table>
      {!readOnly && (
        <form className="cs-form" onSubmit={submit} noValidate>
          <ActionError of={add} />
          <Textarea
            ref={noteBox}
            label="New entry"
            required
            rows={4}
            placeholder="Assessment and management…"
            value={note}
            onChange={event => setNote(event.currentTarget.value)}
          />
          <TextInput
            label="Designation"
            required
            maw={320}
            placeholder="e.g. Midwife"
            description="Recorded as written and never recomputed later."
            inputWrapperOrder={['label', 'input', 'description', 'error']}
            value={designation}
            onChange={event => setDesignation(event.currentTarget.value)}
          />
          <Group justify="flex-end">
            <Button type="submit" disabled={!note.trim() || !designation.trim() || add.busy}>
              {add.busy ? 'Saving…' : 'Add entry'}
            </Button>
          </Group>
        </form>
      )}
    </SheetFrame>
  );
}

/**
 * `children` are the buttons and the addendum box, placed below the existing addenda. The head of
 * a thread can itself be an addendum; it is then labelled as one, and the sheet offers no further
 * addendum to it. A missing author name reads "Unknown", and a missing designation is dropped
 * together with its comma.
 */
function ThreadRow({ thread, children }: { thread: SheetThread; children: ReactNode }) {
  const { entry, addenda } = thread;
  return (
    <Table.Tr>
      <Table.Td>{sheetTime(entry.entryDate)}</Table.Td>
      <Table.Td>
        {entry.isAddendum && <b>Addendum to an earlier entry</b>}
        <p className="cs-content">{entry.content}</p>
        <div className="cs-by">
          <span>{signOffText(entry)}</span>
          <SyncPendingBadge item={entry} />
        </div>
        {addenda.map(each => (
          <div key={each.id} className="cs-addendum">
            <b>Addendum · {sheetTime(each.entryDate)}</b>
            <p className="cs-content">{each.content}</p>
            <div className="cs-by">
              — {[each.authorName || 'Unknown', each.authorDesignation].filter(Boolean).join(', ')}
              <SyncPendingBadge item={each} />
            </div>
          </div>
        ))}
        <div className="cs-by">{children}</div>
      </Table.Td>
    </Table.Tr>
  );
}
