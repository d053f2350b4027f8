/*
 * Lets a doctor write, read, print and publish the discharge summary of one stay. The outer
 * component loads the record and what is known around it; Editor then holds the text in its own
 * state, beside the text last saved. Comparing the two tells whether something is unsaved and what
 * to keep for the next opening. Publishing runs through doubts the user must confirm, then through
 * orders that the summary no longer names, and only then sends the text. The PDF is made from the
 * sheet on screen, so it can be saved only from the printed view.
 */
import { Alert, Button, Textarea, TextInput } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { type ReactNode, useRef, useState } from 'react';
import { useLatestBodyMaps } from '#areas/patients/shared/body-maps/useLatestBodyMaps';
import {
  type MedicationOrder,
  medicationOrdersService,
} from '#areas/pharmacy/services/medicationOrdersService';
import { useRosterZone } from '#areas/staff/services/useRosterClock';
import { usePermissions } from '#core/access/accessHooks';
import { paddedMoment } from '#core/display/facilityTime';
import { getUserDisplayName } from '#core/display/names';
import { timeNow } from '#core/kit/dates';
import { getCurrentUser } from '#core/session/sessionStore';
import { ActionError } from '#ui/data/ActionError';
import { Loaded, LoadFailed } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { keptTyping, useKeptTyping } from '#ui/dialogs/keptTyping';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { Toast } from '#ui/feedback/Toast';
import { savePdf } from '#ui/files/pdf';
import { SaveFileButton } from '#ui/files/SaveFileButton';
import { ViewTabs } from '#ui/page/ViewTabs';
import { inpatientAdmissionsService } from '../services/inpatientAdmissionsService';
import { AboutPatient } from '../shared/AboutPatient';
import type { DischargeSummaryEditorProps } from '../shared/dischargeTypes';
import { DischargeSummarySheet } from './DischargeSummarySheet';
import { notOrdered, struckFrom, writtenTwice } from './homeMedicines';
import { type LoadedSummary, loadSummary } from './loadSummary';
import { type DischargeSummaryReport, FOR_HOME, type SummaryField, withoutHome } from './summaryReport';

/**
 * A row with a number of lines becomes a text area of at least that height, one without becomes a
 * single line.
 */
type FieldRow = readonly [name: SummaryField, label: string, lines?: number];

/** What is written, under the headings of the printed summary. */
const SECTIONS: readonly [title: string, fields: readonly FieldRow[]][] = [
  [
    'Stay',
    [
      ['admissionDate', 'Admitted'],
      ['dischargeDate', 'Discharged'],
      ['ward', 'Ward'],
      ['bed', 'Bed'],
      ['lengthOfStay', 'Length of stay'],
      ['attendingDoctor', 'Attending doctor'],
      ['reasonForAdmission', 'Reason for admission', 2],
      ['chiefComplaint', 'Chief complaints', 2],
      ['initialDiagnosis', 'Initial diagnosis'],
    ],
  ],
  [
    'Diagnosis and course',
    [
      ['primaryDiagnosis', 'Primary diagnosis'],
      ['primaryDiagnosisCode', 'ICD code'],
      ['secondaryDiagnosis', 'Secondary / co-existing', 2],
      ['hospitalCourse', 'Hospital course', 4],
      ['investigations', 'Investigations', 3],
      ['procedures', 'Procedures / surgery', 2],
    ],
  ],
  [
    'Going home',
    [
      ['medications', 'Medications at discharge', 4],
      ['medicationInstructions', 'Medication instructions', 2],
      ['conditionAtDischarge', 'Condition'],
      ['vitals', 'Vital signs'],
      ['woundStatus', 'Wound'],
      ['mobility', 'Mobility / function'],
      ['diet', 'Diet'],
      ['activity', 'Activity'],
      ['woundCare', 'Wound care', 2],
      ['warningSigns', 'Warning signs (seek care immediately)', 2],
    ],
  ],
  [
    'Follow-up',
    [
      ['followUpDoctor', 'Doctor / department'],
      ['followUpDate', 'Follow-up date'],
      ['followUpTests', 'Tests required', 2],
      ['pendingResults', 'Pending results', 2],
      ['treatingPhysician', 'Treating physician'],
      ['signature', 'Signature'],
    ],
  ],
];

/** Of the last two only a part is left: nobody goes home, or comes again. */
const SECTIONS_OF_A_DEATH: typeof SECTIONS = [
  ...SECTIONS.slice(0, 2),
  [
    'At the end',
    SECTIONS.slice(2).flatMap(([, fields]) => fields.filter(([name]) => !FOR_HOME.includes(name))),
  ],
];

/** A ward's orders are no prescription for home. */
const ofTheWard = (leftOut: readonly string[]): string =>
  [
    'From the ward’s orders: check each of them.',
    leftOut.length > 0 && `Left out, as the ward gives them: ${leftOut.join('; ')}.`,
  ]
    .filter(Boolean)
    .join(' ');

/** Some go on taking what they have at home, others stop: nobody has told them. */
const notDecided = (paused: readonly string[]): string =>
  paused.length > 0 ? `Still paused, neither continued nor stopped: ${paused.join('; ')}.` : '';

/** What was typed here only, or changed: the pharmacy would hand out something else. */
const notAsOrdered = (written: string, ordered: string | undefined): string => {
  // Undefined means that the orders are not known, which is no reason to call every line
  // unordered; then nothing is said.
  const lines = ordered === undefined ? [] : notOrdered(written, ordered);
  return lines.length > 0
    ? `Not ordered like this, and not checked: ${lines.join('; ')}. Prescribe it, too: the pharmacy hands out what is ordered.`
    : '';
};

const doubles = (written: string): string => {
  const twice = writtenTwice(written);
  return twice.length > 0
    ? `Twice on the list: ${twice.join('; ')}. Check that both are meant, and not too much together.`
    : '';
};

/** Writes, prints and publishes the discharge summary of one stay. A published one is read first. */
export function DischargeSummaryEditor(props: DischargeSummaryEditorProps) {
  const { admissionId, admission, patientId, onClose } = props;
  const summary = useLoaded({
    choice: [admissionId],
    load: () => loadSummary({ admissionId, admission, patientId }),
  });
  // Data goes first, so the editor stays usable even if a later check fails. That check is the
  // same load, handed down as checkAgain.
  if (summary.data) return <Editor {...props} loaded={summary.data} checkAgain={summary.reload} />;
  return (
    <Dialog title="Discharge summary" size={820} onClose={onClose}>
      <Loaded from={summary} failed="The discharge summary could not be loaded.">
        {() => null}
      </Loaded>
    </Dialog>
  );
}

/**
 * What the editor needs beyond the props of the dialog: the loaded record, and a way to load it
 * again when it was unsure about an earlier publication.
 */
interface EditorProps extends DischargeSummaryEditorProps {
  loaded: LoadedSummary;
  checkAgain: () => Promise<void>;
}

function Editor({
  admissionId,
  admission,
  canPublish = true,
  onPublished,
  onClose,
  loaded,
  checkAgain,
}: EditorProps) {
  // The key for kept typing holds the admission, so text for one stay cannot turn up in another.
  const place = `discharge summary ${admissionId}`;
  const zone = useRosterZone();
  // Read once, on opening. A later load through checkAgain brings new props but leaves alone what
  // has been typed.
  const [report, setReport] = useState(() => {
    const before = keptTyping<DischargeSummaryReport>(place);
    // Kept typing holds only changed fields. The others come fresh from the record, so a ward or a
    // date corrected meanwhile is not covered by an old value.
    return before ? { ...loaded.report, ...before } : loaded.report;
  });
  // The text to compare with. It starts as the loaded report even when kept typing was put on top,
  // so restored text counts as unsaved right away.
  const [saved, setSaved] = useState(loaded.report);
  const [ownPublished, setPublished] = useState(loaded.published);
  // Somebody else may have published one since this was opened.
  const published = ownPublished ?? loaded.published;
  // Of somebody who has died an older one may tell more: that was signed, and stays.
  const [tellsMore] = useState(FOR_HOME.some(name => loaded.report[name].trim()));
  // Fixed on opening through the state above: clearing a field for home while writing does not
  // make the whole section vanish.
  const isShort = loaded.isOfDeath && !tellsMore;
  // What is printed and published. For a short summary the fields for home are dropped here, as
  // kept typing might still hold some; the report itself keeps them.
  const paper = isShort ? withoutHome(report) : report;
  // A summary that exists, or that this user may not publish, opens as printed; otherwise writing
  // comes first.
  const [view, setView] = useState<'write' | 'read'>(loaded.published || !canPublish ? 'read' : 'write');
  const prompt = usePrompt();
  const sheet = useRef<HTMLDivElement>(null);
  const bodyMaps = useLatestBodyMaps(loaded.patientId);
  // Always makes a new object from the latest state, so several changes in a row all count. The
  // check for unsaved text relies on that new object.
  const change = (changes: Partial<DischargeSummaryReport>) =>
    setReport(before => ({ ...before, ...changes }));

  const download = useAction(
    async () => {
      // The sheet exists only in the printed view. False is also the answer for a file that was
      // not saved, and onDone then stays silent.
      if (!sheet.current) return false;
      // Empty values fall through to the next: without an admission number, "Ada Low" gives
      // discharge-summary-Ada_Low.pdf, and without a name the id is used.
      const name = admission?.admissionNumber || report.patientName.replace(/\s+/g, '_') || admissionId;
      return savePdf(`discharge-summary-${name}.pdf`, sheet.current, {
        title: 'Discharge summary',
        foot: [report.patientName, report.mrn].filter(Boolean).join(' · '),
      });
    },
    {
      failed: 'Failed to generate the PDF',
      done: false,
      // Whoever closed the file dialog has no file.
      onDone: isSaved => isSaved && Toast.success('Discharge summary downloaded'),
    },
  );
  const publish = useAction(
    () =>
      inpatientAdmissionsService.publishDischargeSummary(admissionId, {
        report: paper,
        publishedByName: getUserDisplayName(getCurrentUser()) || undefined,
      }),
    {
      failed: 'Failed to publish',
      done: published ? 'Discharge summary re-published' : 'Discharge summary published',
      // The kept typing is dropped and the text counts as saved, even if it still waits on this
      // device, as it is on its way then. The page turns to the printed view, so the user sees
      // what was sent.
      onDone: ({ publishedAt, publishedByName }, waits) => {
        forget();
        setSaved(report);
        // What waits here nobody else can read yet.
        if (!waits) setPublished({ publishedAt: publishedAt || timeNow().toISOString(), publishedByName });
        setView('read');
        onPublished?.();
      },
    },
  );
  const mayStop = usePermissions().has('order', 'update');
  // The medicines taken home that are still ordered. The list shrinks as orders are stopped, so
  // nobody is asked twice about the same one.
  const [going, setGoing] = useState(loaded.takenHome);
  const stop = useAction(
    async (orders: readonly MedicationOrder[]) => {
      // One after the other, and each leaves the list as soon as it is stopped. If the second of
      // three fails, the first is gone from the list, while the second and third are offered again
      // at the next try.
      for (const { _id } of orders) {
        await medicationOrdersService.discontinue(_id);
        setGoing(before => before.filter(order => order._id !== _id));
      }
    },
    { done: false, failed: 'Not everything could be stopped. Nothing was published.' },
  );
  // Asks before anything is sent. The order matters: orders are stopped before the summary is
  // published, so a failure there leaves no published summary that contradicts them.
  const confirmPublish = async () => {
    // Conditions that do not hold leave false or an empty text, and the filter below drops both.
    // The doubts warn but do not block: the doctor may publish all the same. Missing medicines and
    // paused ones are no doubt after a death.
    const doubts = [
      loaded.isStillHere &&
        `${report.patientName} still has a bed here, and the summary says “Discharged: ${report.dischargeDate || '—'}”. It can be published again after the discharge.`,
      !report.conditionAtDischarge.trim() && 'It names no condition.',
      !report.medications.trim() && !loaded.isOfDeath && 'It names no medicines for home.',
      notAsOrdered(report.medications, loaded.ordered),
      doubles(report.medications),
      !loaded.isOfDeath && notDecided(loaded.paused),
    ];
    const isSure = await prompt.confirm({
      title: `Publish the discharge summary of ${report.patientName}?`,
      message: [
        published
          ? 'It takes the place of the one that was published before.'
          : 'Everybody who may read the record sees it from then on.',
        ...doubts,
      ]
        .filter(Boolean)
        .join(' '),
      confirmLabel: 'Publish',
      cancelLabel: 'Not yet',
    });
    if (!isSure) return;
    // Whoever may not change orders is not asked about them, and the summary is published without
    // that step.
    const struck = mayStop ? struckFrom(report.medications, going) : [];
    if (struck.length > 0) {
      const names = struck.map(({ medicationName }) => medicationName).join(', ');
      const isToStop = await prompt.confirm({
        title: `Stop ${names}?`,
        message: [
          'The summary names it no more, and it is still ordered: the pharmacy and the next clinic go by the order.',
          loaded.isStillHere && 'It ends at once, in the ward too.',
        ]
          .filter(Boolean)
          .join(' '),
        confirmLabel: 'Stop it',
        cancelLabel: 'It goes on',
      });
      // Answering "It goes on" leaves the orders as they are and publishes. Agreeing and then
      // failing to stop them ends it here, and the error is shown in the dialog.
      if (isToStop && !(await stop.run(struck))) return;
    }
    void publish.run();
  };
  // Compares the objects, not their texts: a letter typed and deleted again still counts as a
  // change. After publishing both are the same object, until the next change makes a new one.
  const isChanged = report !== saved;
  // Only what was written: the rest is filled in from the record as it is by then.
  const written = Object.entries(report).filter(([name, text]) => text !== saved[name as SummaryField]);
  const { followUp } = loaded;
  // Looks in every field, as the doctor may have put the text elsewhere than under the tests. An
  // empty text counts as there, since every string includes it, and so no note appears.
  const isFollowUpThere = Object.values(report).some(text => text.includes(followUp));
  /** What is known of a field and the doctor decides on. */
  const noteOn: Partial<Record<SummaryField, ReactNode>> = {
    dischargeDate: loaded.isStillHere && 'Not discharged yet: until you change it, this is the time of now.',
    medications: !published && (
      <>
        {ofTheWard(loaded.leftOut)}{' '}
        <b>
          {notDecided(loaded.paused)} {notAsOrdered(report.medications, loaded.ordered)}{' '}
          {doubles(report.medications)}
        </b>
      </>
    ),
    followUpTests: !isFollowUpThere && (
      <>
        Written at the discharge: {followUp}{' '}
        <Button
          size="compact-xs"
          variant="light"
          onClick={() =>
            change({ followUpTests: [report.followUpTests, followUp].filter(Boolean).join('\n') })
          }
        >
          Take over
        </Button>
      </>
    ),
  };
  // Without a change nothing is handed over to keep. The function returned is used further up by
  // publish, which works because that callback runs only after this render has reached this line.
  const forget = useKeptTyping(place, isChanged ? Object.fromEntries(written) : undefined);
  // The dialog is told of unsaved text and of running actions. The publish button is there for a
  // first publication or after a change; it is disabled while it is unsure whether a summary
  // exists and none is known, as publishing could then replace one unseen.
  return (
    <Dialog
      title={
        <AboutPatient title="Discharge summary" patient={{ ...loaded.patient, _id: loaded.patientId }} />
      }
      sub={
        published &&
        `Published ${paddedMoment(published.publishedAt, zone)} by ${published.publishedByName || 'unknown'}`
      }
      size={860}
      onClose={onClose}
      unsaved={isChanged}
      busy={publish.busy || stop.busy}
      foot={leave => (
        <>
          {view === 'read' && (
            <SaveFileButton of={download} mr="auto">
              Download PDF
            </SaveFileButton>
          )}
          <Button variant="default" onClick={leave}>
            Close
          </Button>
          {canPublish && (!published || isChanged) && (
            <Button
              onClick={confirmPublish}
              loading={publish.busy || stop.busy}
              disabled={loaded.isUnsure && !published}
            >
              {published ? 'Publish again' : 'Publish'}
            </Button>
          )}
        </>
      )}
    >
      <ActionError of={publish} />
      <ActionError of={stop} />
      <ActionError of={download} />
      {loaded.isUnsure && !published && (
        <LoadFailed
          what="Whether a summary was published already could not be checked. Until then it can be written and downloaded, not published."
          error={undefined}
          onRetry={checkAgain}
        />
      )}
      {loaded.missing.length > 0 && (
        <Alert color="warning" icon={<IconAlertTriangle size={18} />} mb="sm">
          Not everything could be filled in: {loaded.missing.join(', ')} could not be loaded. Empty fields
          there do not mean that there was nothing.
        </Alert>
      )}
      <ViewTabs
        label="View"
        value={view}
        onChange={setView}
        options={[
          { value: 'write', label: 'Write' },
          { value: 'read', label: 'As printed' },
        ]}
      />
      {view === 'write' ? (
        <div className="ds-write">
          {(isShort ? SECTIONS_OF_A_DEATH : SECTIONS).map(([title, fields]) => [
            <h3 key={title}>{title}</h3>,
            ...fields.map(([name, label, lines]) =>
              lines ? (
                <Textarea
                  key={name}
                  label={label}
                  description={noteOn[name]}
                  data-wide
                  autosize
                  minRows={lines}
                  value={report[name]}
                  onChange={event => change({ [name]: event.currentTarget.value })}
                />
              ) : (
                <TextInput
                  key={name}
                  label={label}
                  description={noteOn[name]}
                  inputWrapperOrder={['label', 'input', 'description']}
                  value={report[name]}
                  onChange={event => change({ [name]: event.currentTarget.value })}
                />
              ),
            ),
          ])}
        </div>
      ) : (
        <div ref={sheet}>
          <DischargeSummarySheet
            report={paper}
            isDraft={!published || isChanged}
            isOfDeath={loaded.isOfDeath}
            bodyMaps={bodyMaps}
            dateOfBirth={loaded.patient.dateOfBirth}
          />
        </div>
      )}
    </Dialog>
  );
}
