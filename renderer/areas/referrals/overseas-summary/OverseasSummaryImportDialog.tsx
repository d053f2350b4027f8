/*
 * Takes a file a patient brought back from care abroad and, where it yields a structured review,
 * lets the user tick items and add them to the patient's record. A JSON summary goes to
 * overseasSummariesService, while another accepted file is stored as a previous upload and goes no
 * further here. The dialog holds the document id, the ticked keys, the confirmation and the
 * notice; Review and Items draw what it hands down and report ticks back. Setting the document id
 * moves the dialog from the file picker to the review, and isAddingBlocked then decides whether
 * items can be ticked and added.
 */
import { Button, Checkbox, FileButton, Group, Text } from '@mantine/core';
import { IconUpload } from '@tabler/icons-react';
import { type ReactNode, useRef, useState } from 'react';
import { patientOf } from '#areas/patients/services/patient';
import { patientService } from '#areas/patients/services/patientService';
import { previousUploadsService } from '#areas/patients/services/previousUploadsService';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { getCurrentUser } from '#core/session/sessionStore';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { LoadFailed } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { PatientTitle } from '#ui/people/PatientBar';
import { CaseSection } from '../case/CaseSection';
import { toggleListValue } from '../services/historyScope';
import {
  canReviewOverseasSummary,
  isJsonSummaryFile,
  type OverseasSummaryItem,
  type OverseasSummaryReview,
  overseasSummariesService,
} from '../services/overseasSummariesService';
import {
  addedText,
  documentLine,
  documentPatientLine,
  isAddingBlocked,
  itemLine,
  OVERSEAS_READONLY_SECTIONS,
  OVERSEAS_SELECTABLE_SECTIONS,
  originOf,
  patientCheckOf,
  readOnlyLine,
} from './summaryRules';
import '../referrals.css';

const TITLE = 'Records from overseas';
/**
 * Narrows what the file chooser offers. It does not pick the upload route: isJsonSummaryFile
 * decides that once a file has been chosen.
 */
const ACCEPTED = '.json,application/json,application/fhir+json,.pdf,.jpg,.jpeg,.png';

export interface OverseasSummaryImportDialogProps {
  patientId: string;
  /** An uploaded summary to review; none for a new one. */
  documentId?: string;
  onClose: () => void;
  /** The patient's files or record have changed. */
  onChanged: () => void;
}

/** What a patient brings back from treatment or work abroad: read, checked, and added piece by piece. */
export function OverseasSummaryImportDialog(props: OverseasSummaryImportDialogProps) {
  const { patientId, onClose, onChanged } = props;
  // Without this right a user can still upload, but gets no add button, no confirmation box and no
  // usable ticks.
  const mayReview = canReviewOverseasSummary(getCurrentUser());
  // What is added cannot be told from the rest of the record: whose it is stands above it.
  const record = useLoaded({
    choice: [patientId],
    // No patient becomes null, and the dialog title then falls back to the plain heading without a
    // patient on it.
    load: async signal => patientOf.oneOrNone(await patientService.getById(patientId, signal)) ?? null,
  });
  const { allergies } = usePatientAllergies({ _id: patientId });
  // The prop is a starting value: a later change of it is not picked up while the dialog stays
  // mounted. A user who may not review starts without an id, and so with the file picker.
  const [documentId, setDocumentId] = useState(mayReview ? props.documentId : undefined);
  const [notice, setNotice] = useState('');
  // Item keys, not items, because the review is read again after an addition and brings new
  // objects.
  const [chosen, setChosen] = useState<string[]>([]);
  // Stays set after an addition, so a second batch from the same document needs no new
  // confirmation.
  const [isConfirmed, setIsConfirmed] = useState(false);
  // An upload is answered with its review: asking for it again could fail.
  const uploaded = useRef<OverseasSummaryReview>(undefined);
  const summary = useLoaded({
    choice: [patientId, documentId],
    when: documentId !== undefined,
    // The ref is emptied as it is read, so an upload's review serves one load. A later reload or
    // retry finds it empty and asks the service. The fallback for a missing id satisfies the type,
    // as `when` holds the load back until there is an id.
    load: async signal => {
      const first = uploaded.current;
      uploaded.current = undefined;
      return first ?? overseasSummariesService.review(patientId, documentId ?? '', signal);
    },
  });
  const upload = useAction(
    async (file: File) => {
      // The message of an earlier upload would otherwise stand beside the failure of this one.
      setNotice('');
      // A PDF or photo ends here: no document id is set, so the picker stays and another file can
      // be chosen.
      if (!isJsonSummaryFile(file)) {
        const about = { category: 'discharge_summary', caption: 'Brought back from overseas' };
        await previousUploadsService.upload(patientId, file, about);
        return 'Saved under Discharge summaries. Read it from Previous Uploads, and type the counter referral in as usual.';
      }
      const stored = await overseasSummariesService.upload(patientId, file);
      // The file is stored even when no review comes back. The id stays unset, so this user keeps
      // the picker and reads the notice.
      if (!stored.review)
        return 'Saved with the patient’s documents. A doctor or nurse can now review it and add what matters.';
      // Filled before the id changes, because the new id is what starts the load that takes the
      // review from here.
      uploaded.current = stored.review;
      setDocumentId(stored.documentId);
      return stored.duplicate ? 'This summary was uploaded before. Showing it again.' : '';
    },
    {
      done: false,
      failed: 'Could not upload the file.',
      // Runs for both routes: a stored PDF changes the patient's files as much as a structured
      // summary does.
      onDone: text => {
        setNotice(text);
        onChanged();
      },
    },
  );
  // Sends the ticked keys and the confirmation, not the items' contents. Naming the summary under
  // `reload` has the review read again after an addition, by then through the service since the
  // ref is empty.
  const add = useAction(
    () => overseasSummariesService.add(patientId, documentId ?? '', chosen, isConfirmed),
    {
      reload: summary,
      done: false,
      failed: 'Could not add to the record.',
      // Skipped items are reported as a count and their ticks are cleared too, so the button
      // returns to its disabled state with nothing chosen.
      onDone: ({ added, skipped }) => {
        setNotice(addedText(added.length, skipped.length));
        setChosen([]);
        onChanged();
      },
    },
  );
  // Either action locks the other and the closing of the dialog, so an addition cannot overlap an
  // upload.
  const busy = upload.busy || add.busy;
  const review = summary.data;
  // Testing for a missing review first keeps isAddingBlocked from being called without one. For
  // the verdict 'check' this is true until the confirmation is ticked. Unticking it blocks adding
  // again but leaves the chosen keys in place.
  const isBlocked = review === undefined || isAddingBlocked(review, isConfirmed);

  return (
    <Dialog
      title={record.data ? <PatientTitle title={TITLE} patient={record.data} allergies={allergies} /> : TITLE}
      sub="A summary or discharge letter the patient brought back from treatment or work overseas."
      size={760}
      busy={busy}
      onClose={onClose}
      foot={
        <>
          <Text size="xs" c="gray.7" flex={1}>
            Every upload, review and addition is recorded in the activity log.
          </Text>
          <Button variant="default" disabled={busy} onClick={onClose}>
            Close
          </Button>
          {review && mayReview && (
            <Button
              loading={add.busy}
              disabled={chosen.length === 0 || isBlocked || busy}
              onClick={() => add.run()}
            >
              {chosen.length > 0 ? `Add ${chosen.length} to the record` : 'Add to the record'}
            </Button>
          )}
        </>
      }
    >
      <ActionError of={upload} />
      <ActionError of={add} />
      {notice && (
        <p className="rf-note" data-kind="ok" role="status">
          {notice}
        </p>
      )}
      {summary.error !== null && !review && (
        <LoadFailed
          what="Could not open the summary."
          error={summary.error}
          onRetry={summary.reload}
          busy={summary.refreshing}
        />
      )}
      {summary.loading && <p role="status">Opening the summary…</p>}
      {summary.waiting && (
        <div className="rf-fields">
          <FileButton accept={ACCEPTED} disabled={busy} onChange={file => file && upload.run(file)}>
            {button => (
              <Group>
                <Button {...button} leftSection={<IconUpload size={16} />} loading={upload.busy}>
                  Choose a file
                </Button>
              </Group>
            )}
          </FileButton>
          <p className="rf-hint">
            FHIR summary (.json) from an Australian, New Zealand or other system, or a PDF or photo of the
            letter. Up to 5 MB for FHIR, 10 MB for documents.
          </p>
        </div>
      )}
      {review && (
        <Review
          of={review}
          chosen={chosen}
          onToggle={key => setChosen(toggleListValue(chosen, key))}
          disabled={busy || isBlocked || !mayReview}
          confirm={
            mayReview &&
            review.patientCheck?.status !== 'match' &&
            review.patientCheck?.status !== 'mismatch' && (
              <Checkbox
                mt="xs"
                label="I have checked: this summary is for this patient."
                disabled={busy}
                checked={isConfirmed}
                onChange={event => setIsConfirmed(event.currentTarget.checked)}
              />
            )
          }
        />
      )}
    </Dialog>
  );
}

interface ReviewProps {
  of: OverseasSummaryReview;
  chosen: readonly string[];
  onToggle: (key: string) => void;
  disabled: boolean;
  /**
   * The dialog passes a checkbox unless the verdict is 'match', which needs no confirmation, or
   * 'mismatch', which a confirmation would not unlock. The false it passes otherwise draws
   * nothing.
   */
  confirm: ReactNode;
}

/**
 * Keeps no state of its own. One list of chosen keys serves all the selectable sections, so an
 * item key has to be unique across them and not just within its section.
 */
function Review({ of: review, chosen, onToggle, disabled, confirm }: ReviewProps) {
  const check = patientCheckOf(review);
  const origin = originOf(review.document?.origin);
  const sections = [...OVERSEAS_SELECTABLE_SECTIONS, ...OVERSEAS_READONLY_SECTIONS];
  // Counts both kinds of section, and a missing one as empty. A summary holding two medicines and
  // nothing else therefore has items, although none of them can be ticked.
  const hasItems = sections.some(({ key }) => (review[key]?.length ?? 0) > 0);
  return (
    <div className="rf-fields">
      <CaseSection title={review.document?.title || 'Patient summary'} sub={documentLine(review)}>
        <Tag color={origin.color}>{origin.text}</Tag>
      </CaseSection>
      <div className="rf-note" data-kind={check.kind}>
        <p>
          <b>{check.text}</b>
        </p>
        <p>{documentPatientLine(review)}</p>
        {review.patientCheck?.reasons?.map(reason => (
          <p key={reason}>{reason}</p>
        ))}
        {confirm}
      </div>
      {review.noKnownAllergies && <p className="rf-hint">The document records: {review.noKnownAllergies}.</p>}
      {!hasItems && <p className="rf-hint">No structured items in this summary. Read its notes below.</p>}
      {OVERSEAS_SELECTABLE_SECTIONS.map(({ key, label, isAlert }) => (
        <Items key={key} label={label} isAlert={isAlert} items={review[key]}>
          {item => (
            <Checkbox
              label={item.text}
              description={itemLine(item)}
              checked={chosen.includes(item.key)}
              disabled={disabled || item.inRecord}
              onChange={() => onToggle(item.key)}
            />
          )}
        </Items>
      ))}
      {OVERSEAS_READONLY_SECTIONS.map(({ key, label, isAlert, note }) => (
        <Items key={key} label={label} isAlert={isAlert} note={note} items={review[key]}>
          {item => (
            <>
              {item.text} <span className="rf-second">{readOnlyLine(item)}</span>
            </>
          )}
        </Items>
      ))}
      {review.notes?.map(({ title = 'Note', text }) => (
        <CaseSection key={`${title} ${text}`} title={title}>
          <div className="rf-text">{text}</div>
        </CaseSection>
      ))}
    </div>
  );
}

interface ItemsProps {
  label: string;
  note?: string;
  isAlert: boolean;
  items: readonly OverseasSummaryItem[] | undefined;
  /**
   * A function rather than finished content, so that tickable and read-only items share one list
   * layout.
   */
  children: (item: OverseasSummaryItem) => ReactNode;
}

/**
 * The default covers a section that is undefined. An empty section draws nothing at all, so its
 * heading does not appear over a blank list.
 */
function Items({ label, note, isAlert, items = [], children }: ItemsProps) {
  if (items.length === 0) return null;
  return (
    <CaseSection title={isAlert ? <span className="rf-alert">{label}</span> : label} sub={note}>
      <ul className="rf-items">
        {items.map(item => (
          <li key={item.key}>{children(item)}</li>
        ))}
      </ul>
    </CaseSection>
  );
}
