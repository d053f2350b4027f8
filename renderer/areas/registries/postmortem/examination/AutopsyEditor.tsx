/*
 * Loads one case through `useAutopsyEditor` and shows it as steps that end with the signature, or
 * a plain card while there is nothing to edit. The editor object is the state that all parts
 * share: the steps write through its `bind`, the notices and the foot read how far the entries
 * have been saved, and saving, submitting, discarding and leaving go through it. The signature is
 * not part of the form. It stays in the pad and is read through a ref at the moment of submitting.
 */
import { Alert, Button } from '@mantine/core';
import { useNetwork } from '@mantine/hooks';
import { IconAlertTriangle, IconCloudOff } from '@tabler/icons-react';
import { useRef, useState } from 'react';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { useWholePatient } from '#areas/patients/shared/useWholePatient';
import { statusOf } from '#core/http/ApiError';
import type { Fields } from '#core/kit/answers';
import { byHospitalClock, formatDateTime } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { Loaded, Oldness } from '#ui/data/Loaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import type { SignatureHandle } from '#ui/inputs/SignaturePad';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { type Step, Steps } from '#ui/page/Steps';
import { PatientBar } from '#ui/people/PatientBar';
import { collectPostmortemImages, type PostmortemCase } from '../../services/postmortem';
import { POSTMORTEM_PRIORITIES, POSTMORTEM_STATUSES } from '../../vocabulary';
import { AutopsyReportModal } from '../report/AutopsyReportModal';
import { AutopsyReviewStep } from './AutopsyReviewStep';
import { SectionByChoice, StackedSections, type StepProps } from './ExamStep';
import { type AutopsyExamination, listMissingForSubmit } from './examinationForm';
import { EXAMINATION_STEPS } from './examinationTables';
import { useAutopsyEditor } from './useAutopsyEditor';
import './examination.css';

interface AutopsyEditorProps {
  postmortemId: string;
  userId: string;
  onBack: () => void;
}

/**
 * These answers get a sentence of their own below, as the case is out of reach for this user. Any
 * other failure is left to `Loaded`.
 */
const GONE = [403, 404];

/** The examination of one case over hours or days, partly without a connection. */
export function AutopsyEditor({ postmortemId, userId, onBack }: AutopsyEditorProps) {
  const editor = useAutopsyEditor(postmortemId, userId);
  const { loaded, found, form } = editor;
  // Leaving an open examination goes through the editor, which gets `onBack` to call. The card
  // below calls `onBack` directly, for without a form there are no entries on the screen.
  const back = () => editor.leave(onBack);
  // This is asked before any look at the error of `loaded`. While case and form are there, a load
  // that fails later does not take the examination off the screen; `Oldness` tells of it instead.
  if (found && form)
    return <Examination editor={editor} found={found} form={form} userId={userId} onBack={back} />;
  return (
    <>
      <Button variant="default" mb="md" onClick={onBack}>
        Back to my autopsies
      </Button>
      <PageCard>
        {GONE.includes(statusOf(loaded.error) ?? 0) ? (
          'This autopsy is no longer available to you. It may have been given to another doctor.'
        ) : (
          <Loaded from={loaded} failed="Could not load this autopsy.">
            {() => null}
          </Loaded>
        )}
      </PageCard>
    </>
  );
}

/**
 * Taken from the hook itself, so the parts below follow when it returns something else.
 */
type Editor = ReturnType<typeof useAutopsyEditor>;

interface ExaminationProps {
  editor: Editor;
  found: PostmortemCase;
  form: AutopsyExamination;
  userId: string;
  /**
   * Already wrapped by `editor.leave`, so a part that calls it must not go around it.
   */
  onBack: () => void;
}

/** Where everything stands that was entered: nobody leaves a body without knowing it. */
function SavedState({ editor }: { editor: Editor }) {
  // The order of the questions matters. A running save hides an older problem, a problem counts
  // only while something is still unsaved, and `waits` is reached only when `isUnsaved` is false:
  // those entries are kept here and still have to be sent. Only when none of this holds does it
  // say that all is saved.
  const { state, isUnsaved, waits, keptAt, problem } = editor;
  if (state === 'saving') return 'Saving…';
  if (problem && isUnsaved)
    return (
      <span className="pm-saved" data-failed>
        <IconAlertTriangle size={16} aria-hidden />
        <span>
          <b>Not saved yet, kept on this computer.</b> {problem}
        </span>
      </span>
    );
  if (isUnsaved) return 'Unsaved changes (kept on this computer)';
  if (waits)
    return (
      <span className="pm-saved">
        <IconCloudOff size={16} aria-hidden />
        <span>
          <b>Kept on this computer{keptAt && `, ${formatDateTime(keptAt, 'short')}`}.</b> Sent when the line
          is back; photos and submitting wait for it
        </span>
      </span>
    );
  return 'All changes saved';
}

/**
 * Shows one of two sets. A case that cannot be edited says why, and lists what was entered here
 * but never saved. An editable one tells of a return for revision and of restored entries.
 */
function Notices({ editor, found, userId }: Pick<ExaminationProps, 'editor' | 'found' | 'userId'>) {
  const { isEditable, restoredAt, left, discard } = editor;
  const prompt = usePrompt();
  // Both discard buttons come through here, so nothing is dropped before the question was answered
  // with yes.
  const askDiscard = async () => {
    const isMeant = await prompt.confirm({
      title: 'Discard what was not saved?',
      message: `Everything that was entered for ${found.name} on this computer and never reached the server is lost.`,
      confirmLabel: 'Discard',
      cancelLabel: 'Keep it',
      danger: true,
    });
    if (isMeant) discard();
  };
  // The assigned doctor reads that the status has closed the examination, everybody else that the
  // case is not theirs.
  if (!isEditable)
    return (
      <>
        <Alert color="gray" mb="md" role="status">
          {found.assignedDoctorId === userId
            ? `This autopsy is ${found.status.replace('_', ' ')} — the examination can no longer be changed.`
            : 'This autopsy is not assigned to you — read only.'}
        </Alert>
        {left.length > 0 && (
          <Alert color="orange" mb="md" title="You had entered this, and it was never saved">
            <FactList facts={left.map(([word, text]) => [word, text, true])} />
            <Button variant="subtle" size="compact-sm" mt="xs" onClick={() => void askDiscard()}>
              Discard it
            </Button>
          </Alert>
        )}
      </>
    );
  // Only the later of the two actions counts. After 'submitted', 'returned' the notice shows, and
  // entries of other kinds that follow do not hide it. After 'returned', 'submitted' it is gone,
  // as the revision was handed in.
  const last = found.history.findLast(({ action }) => ['returned', 'submitted'].includes(action));
  return (
    <>
      {last?.action === 'returned' && (
        <Alert
          color="orange"
          mb="md"
          title={`Returned for revision${last.changedByName && ` by ${last.changedByName}`}${last.note && `: ${last.note}`}`}
        >
          Make the changes, then sign and submit again.
        </Alert>
      )}
      {restoredAt && (
        <Alert color="info" mb="md" role="status">
          Restored unsaved changes from this computer ({formatDateTime(restoredAt, 'short')}).{' '}
          <Button variant="subtle" size="compact-sm" onClick={() => void askDiscard()}>
            Discard them
          </Button>
        </Alert>
      )}
    </>
  );
}

/**
 * Puts the page together: patient bar, notices, and the steps with their foot. All steps get the
 * same `form` and `bind`, so what is entered in one is at once seen by the others and by the list
 * of what is missing.
 */
function Examination({ editor, found, form, userId, onBack }: ExaminationProps) {
  const { isEditable, bind, state } = editor;
  const { online } = useNetwork();
  // Reported by the pad and used only for the hint on the last step. The drawing itself is not
  // held here.
  const [isSigned, setSigned] = useState(false);
  const [showsReport, setShowsReport] = useState(false);
  // Read when submitting. `current` is null while no pad is mounted, and then an empty text is
  // handed over.
  const signature = useRef<SignatureHandle>(null);
  const { deathRecord } = found;
  // The date of death comes first so that a `deceasedDate` which the patient brings along replaces
  // it.
  const patient = useWholePatient<Fields>({ deceasedDate: deathRecord.dateOfDeath, ...found.patient });
  const allergies = usePatientAllergies(patient);
  // Counted in the form and not in `found`, so photos that were added but not yet saved count too.
  const photos = collectPostmortemImages(form).length;
  // The props that every section gets, whichever step it stands in.
  const step: StepProps = {
    form,
    bind,
    readOnly: !isEditable,
    deathRecord,
    assignedDoctor: found.assignedDoctorId
      ? { id: found.assignedDoctorId, name: found.assignedDoctorName }
      : undefined,
    media: {
      postmortemId: found._id,
      canUpload: isEditable,
      offline: !online,
      totalCount: photos,
      userId,
      // The flag sets this save apart from that of the 'Save draft' button, which passes none.
      requestSave: () => void editor.save(true),
    },
  };
  // Built once and placed beside each step, so the record stays in view during the whole
  // examination.
  const aside = (
    <aside>
      <Alert color="neutral" title="From the death record">
        <FactList
          facts={[
            [
              'Died',
              [formatDateTime(byHospitalClock(deathRecord.dateOfDeath), 'short'), deathRecord.placeOfDeath]
                .filter(Boolean)
                .join(', '),
              true,
            ],
            ['Recorded cause (clinical)', deathRecord.causeOfDeath || '—', true],
            ['Manner of death (clinical)', deathRecord.mannerOfDeath || '—', true],
            ['Certificate', deathRecord.certificateWithheld ? 'Withheld' : 'Not withheld', true],
            ['Reason for the autopsy', found.reason, true],
            [
              'Ordered by',
              [found.requestedByName, found.requestedAt && formatDateTime(found.requestedAt, 'short')]
                .filter(Boolean)
                .join(', '),
              true,
            ],
            [
              'Assigned to you',
              isEditable && found.assignedAt && formatDateTime(found.assignedAt, 'short'),
              true,
            ],
          ]}
        />
      </Alert>
      <p>{photos} of 40 photos</p>
    </aside>
  );
  // Empty when read only: nobody can fill the gaps then, so no step is marked.
  const missing = isEditable ? listMissingForSubmit(form) : [];
  // Finds the gaps of one step by the words in their text, and cuts off everything from the first
  // ' (' on. A text such as 'Examiner (step 1)' is found for 'step 1' and shown as 'Examiner'. The
  // number is the position in `EXAMINATION_STEPS` counted from 1, so whoever moves a step must
  // also change the texts of `listMissingForSubmit`.
  const missingIn = (place: string) =>
    missing
      .filter(text => text.includes(place))
      .map(text => text.replace(/ \(.*/, ''))
      .join(', ');
  // A step without gaps gets an empty text as its `problem`, since joining no gaps gives ''. The
  // signing step is added by hand after those of the table, so it does not shift their numbers.
  const steps: Step[] = [
    ...EXAMINATION_STEPS.map(({ id, label, sections }, index) => ({
      id,
      label,
      problem: missingIn(`step ${index + 1}`) && `Still missing: ${missingIn(`step ${index + 1}`)}`,
      content: (
        <div className="pm-sheet" data-stacked={id === 'cause' || undefined}>
          {id === 'cause' ? (
            <StackedSections {...step} sections={sections} />
          ) : (
            <SectionByChoice {...step} sections={sections} />
          )}
          {aside}
        </div>
      ),
    })),
    {
      id: 'sign',
      label: 'Review and sign',
      problem: isEditable && !isSigned ? 'Sign first' : undefined,
      content: (
        <div className="pm-sheet" data-stacked>
          <AutopsyReviewStep
            found={found}
            form={form}
            bind={bind}
            readOnly={!isEditable}
            signatureRef={signature}
            onSignedChange={setSigned}
          />
          {aside}
        </div>
      ),
    },
  ];
  // When read only, the last button just closes the case and the foot with the draft button is
  // left out. Otherwise it submits with the drawing of that moment. 'Save draft' needs unsaved
  // changes and an idle editor, so it cannot be pressed during a running save or submit.
  return (
    <>
      <PatientBar
        patient={patient}
        {...allergies}
        onBack={onBack}
        backLabel="Back to my autopsies"
        badge={
          <>
            <Tag>Case {found.caseNumber}</Tag> <POSTMORTEM_PRIORITIES.Badge of={found.priority} />{' '}
            <POSTMORTEM_STATUSES.Badge of={found.status} />
          </>
        }
        actions={
          found.reportDocumentId && (
            <Button variant="default" onClick={() => setShowsReport(true)}>
              Download report
            </Button>
          )
        }
      />
      <Oldness from={editor.loaded} failed="The case could not be loaded." />
      <Notices editor={editor} found={found} userId={userId} />
      <PageCard>
        <Steps
          free
          steps={steps}
          busy={state === 'submitting'}
          submit={isEditable ? 'Submit & notify admin' : 'Close'}
          onSubmit={isEditable ? () => void editor.submit(signature.current?.toDataURL() ?? '') : onBack}
          foot={
            isEditable && (
              <span className="pm-foot">
                <SavedState editor={editor} />
                <Button
                  variant="default"
                  disabled={!editor.isUnsaved || state !== 'idle'}
                  onClick={() => void editor.save()}
                >
                  Save draft
                </Button>
              </span>
            )
          }
        />
      </PageCard>
      {showsReport && <AutopsyReportModal postmortemId={found._id} onClose={() => setShowsReport(false)} />}
    </>
  );
}
