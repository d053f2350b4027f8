/*
 * Shows one examination with its patient, request, pictures and report, and lets the radiologist
 * file pictures, sign a report and amend it. The outer component loads the study and hands it to
 * the inner one, which holds the draft. Requests of the own facility and those referred by others
 * take different ways: the former link pictures to the request at once, the latter send the
 * pictures' id along with the report. Before signing or amending, the study is loaded again so
 * that a colleague's work is not overwritten. A critical report that still waits to be sent, or
 * that belongs to another facility, keeps the page open with a warning.
 */
import { ActionIcon, Alert, Text } from '@mantine/core';
import { IconArrowLeft } from '@tabler/icons-react';
import { type ReactNode, useRef, useState } from 'react';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { getUserDisplayName } from '#core/display/names';
import { asText, idOf } from '#core/kit/answers';
import { formatDateTime, timeNow } from '#core/kit/dates';
import { getCurrentUser } from '#core/session/sessionStore';
import { Loaded, Oldness } from '#ui/data/Loaded';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { useKeptDraft } from '#ui/dialogs/keptTyping';
import { StatusActions } from '#ui/dialogs/StatusActions';
import { mayLeave } from '#ui/dialogs/unsaved';
import { useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { Timeline } from '#ui/page/Timeline';
import { BelowHead } from '#ui/people/BelowHead';
import { PatientBar } from '#ui/people/PatientBar';
import { isOtherPatient, picturedPatient } from '../../services/dicomPatient';
import { imagingRequestsService } from '../../services/imagingRequestsService';
import { pacsService } from '../../services/pacsService';
import { radiologyPortalService } from '../../services/radiologyPortalService';
import { IMAGING_REQUEST_STATUSES } from '../../shared/imaging/imagingWords';
import { ReportForm } from '../../shared/imaging/ReportForm';
import {
  amended,
  checkReport,
  isSameReport,
  type ReportDraft,
  reportToSend,
} from '../../shared/imaging/reportRules';
import { SignedReport } from '../../shared/imaging/SignedReport';
import { StudyPictures } from '../../shared/imaging/StudyPictures';
import { LAB_PRIORITIES } from '../../shared/requests/turnaround';
import { aboutExamination, examinationOf, imagingSteps, tellDoctor } from '../imagingSteps';
import { isUntold } from '../results/resultRules';
import { isReferred, type Stage, stageOf, type WorklistRow } from '../worklistRules';
import { loadStudy, type Study } from './loadStudy';

const BACK = 'Back to the imaging requests';
const NOT_TAKEN = 'The report can be written once the pictures are taken.';
/**
 * The other stages have no entry because they show the form or the signed report; the lookup then
 * gives undefined and no text is drawn.
 */
const NO_REPORT: Partial<Record<Stage, string>> = {
  waiting: NOT_TAKEN,
  scheduled: NOT_TAKEN,
  closed: 'There is no report: the examination did not take place.',
};

interface StudyReportViewProps extends Pick<WorklistRow, 'id' | 'origin'> {
  /** Called once the report is published. */
  onDone: () => void;
  onBack: () => void;
}

/** One examination: what was asked, its pictures, and the report that the radiologist writes and signs. */
export function StudyReportView({ id, origin, onDone, onBack }: StudyReportViewProps) {
  // Id and origin choose the study together, since the origin decides which source is asked.
  // Changes in the listed collections load it again, which is how a colleague's signature appears
  // while somebody is still writing.
  const study = useLoaded({
    choice: [id, origin],
    load: signal => loadStudy(id, origin, signal),
    changes: ['imaging-requests', 'radiology-portal-requests', 'radiology-portal-results'],
  });
  // Tested before loading or failure is shown: as long as there is data the inner component stays
  // mounted, and the draft with it.
  if (study.data) return <LoadedStudy study={study.data} from={study} onDone={onDone} onBack={onBack} />;
  return (
    <>
      <PageHeader
        title="Examination"
        back={
          <ActionIcon aria-label={BACK} size="lg" onClick={onBack}>
            <IconArrowLeft size={20} />
          </ActionIcon>
        }
      />
      <Loaded from={study} failed="Failed to load this study. Please try again.">
        {() => null}
      </Loaded>
    </>
  );
}

interface LoadedStudyProps extends Pick<StudyReportViewProps, 'onDone' | 'onBack'> {
  /**
   * Handed over apart from `from`, whose data may be undefined, so that the inner component can
   * count on it.
   */
  study: Study;
  from: LoadedState<Study>;
}

/** The report is signed at the foot of the page. */
const showIt = (warning: HTMLElement | null) => warning?.scrollIntoView({ block: 'center' });

/**
 * The ref is one function made outside the component, so React calls it when the warning appears
 * and not on each render. A function written inline would scroll the page back again and again.
 */
const Untold = ({ children }: { children: ReactNode }) => (
  <Alert
    ref={showIt}
    color="red"
    title="Nobody has been told of this critical result yet"
    mb="md"
    role="alert"
  >
    {children}
  </Alert>
);

function LoadedStudy({ study, from: reload, onDone, onBack }: LoadedStudyProps) {
  const { row, report } = study;
  const { id, patient } = row;
  const isForOthers = isReferred(row);
  // A hook may not be skipped, so for a patient of another facility it is called with null, and
  // the patient bar is told that allergies were not asked for.
  const known = usePatientAllergies(isForOthers ? null : patient);
  /** A critical report that was signed here: whether its server has it by now. */
  const [untold, setUntold] = useState<'unsent' | 'sent'>();
  const prompt = usePrompt();

  // Sends a first report and an amendment alike. Without a second argument the id of the loaded
  // study is used, and an empty one is left out. Own requests ignore it, as their pictures are
  // linked to the request itself.
  const send = (written: ReturnType<typeof reportToSend>, studyInstanceUid = study.studyInstanceUid) =>
    isForOthers
      ? radiologyPortalService.submitPortalResult(id, {
          ...written,
          ...(studyInstanceUid && { studyInstanceUid }),
        })
      : imagingRequestsService.addReport(id, written);
  /** Colleagues may have signed or added something since this was loaded, which has to stay. */
  const latest = () => loadStudy(id, row.origin, new AbortController().signal).catch(() => study);
  // Counts the running uploads, as a second may start before the first has ended. It is a ref so
  // that publish reads the number of this moment and not that of an earlier render.
  const filing = useRef(0);
  const publish = async (written: ReportDraft) => {
    // Whoever ordered it elsewhere gets the pictures with the report, or never.
    if (filing.current > 0)
      throw new Error('The pictures are still being uploaded. Sign the report once they are there.');
    // If the study cannot be loaded now, latest() gives the one already on the page, so a report
    // can also be signed without a connection. An empty id becomes undefined below, which lets
    // send() fall back to the study's own.
    const toSend = reportToSend(written);
    const now = await latest();
    if (stageOf(now.row) !== 'done') return send(toSend, written.studyInstanceUid || undefined);
    // The first try may have arrived, though its answer was lost.
    if (isSameReport(now.report, toSend)) return now;
    // The reload brings the colleague's report onto the page, and the error then keeps the draft
    // unsaved. Both together make `isOvertaken` true, so the writer sees the signed report and
    // still has the own text.
    await reload.reload();
    throw new Error('This report has been signed meanwhile.');
  };
  // Starts from what the report already holds. The study's id starts empty and is filled by an
  // upload on this page.
  const draft = useDraft<ReportDraft, unknown>({
    first: {
      findings: report.findings ?? '',
      impression: report.impression ?? '',
      recommendations: report.recommendations ?? '',
      resultStatus: report.resultStatus ?? '',
      studyInstanceUid: '',
    },
    // An impression is required for own requests only.
    check: written => checkReport(written, !isForOthers),
    save: publish,
    done: `Report published for ${row.patientName}`,
    failed: 'Failed to publish this result. Please try again.',
    reload,
    // `waits` tells that the report was saved but not yet sent. A critical report of the own
    // facility closes the page when it was sent, and warns as "unsent" when it waits. One for
    // another facility warns as "sent" even with a connection. A normal result closes the page in
    // either case.
    onDone: (_, waits) => {
      const isCritical = draft.values.resultStatus === 'critical';
      // Whoever treats the patient cannot know of it before the server does, and another facility has to be called.
      if (isCritical && (waits || isForOthers)) setUntold(waits ? 'unsent' : 'sent');
      else onDone();
    },
  });
  // Keeps the four typed fields under a name of this examination, so that one report's text does
  // not turn up in another.
  useKeptDraft(`imaging report ${id}`, draft, ['findings', 'impression', 'recommendations', 'resultStatus']);
  /** Another patient's pictures must not take the place of those that a report was written on. */
  const askFor = async (picture: File) => {
    // Only the first 65,536 bytes (64 KiB) are read to find whom the file names, so a large file
    // is not loaded whole for the question.
    const pictured = picturedPatient(await picture.slice(0, 65_536).arrayBuffer());
    // The same patient may be known by several numbers, so the file is compared with all that are
    // filled in; empty ones are dropped.
    const numbers = [patient.mrn, patient.veltoId, patient.patientId, patient._id]
      .map(asText)
      .filter(Boolean);
    const isOther = isOtherPatient(pictured, { numbers, name: row.patientName });
    // For another facility nothing is replaced at this point: a new upload changes only the draft
    // until the report is signed.
    const isReplaced = !isForOthers && Boolean(study.orthancStudyId);
    if (!isOther && !isReplaced) return;
    const isSigned = stageOf(row) === 'done';
    const isSure = await prompt.confirm({
      title: isOther
        ? `File pictures of somebody else for ${row.patientName}?`
        : 'Replace the pictures that are there?',
      message: [
        isOther && `The file names ${[pictured.name, pictured.id].filter(Boolean).join(', ')}.`,
        isReplaced && 'The request then points to the new pictures, and to the former ones no more.',
        isReplaced && isSigned && 'Its report is signed: it was written on the former ones.',
      ]
        .filter(Boolean)
        .join(' '),
      confirmLabel: isOther ? 'They are of this patient' : 'Replace them',
      cancelLabel: 'Leave as it is',
      danger: true,
    });
    // It has to throw: a plain return would let file() go on with the upload. Nothing has been
    // sent so far.
    if (!isSure) throw new Error('Nothing was uploaded.');
  };
  // The question comes first, before any byte is sent. After that the two ways part: a referred
  // study only notes the id in the draft, an own one is linked to its request and loaded again.
  const file = async (picture: File) => {
    await askFor(picture);
    if (isForOthers) {
      // Raised only after the question is answered, and lowered in `finally`. Otherwise one failed
      // upload would leave the count at 1 and each later signature on this page would be refused.
      filing.current += 1;
      try {
        const { studyInstanceUid } = await pacsService.uploadStudy(picture);
        draft.change({ studyInstanceUid });
      } finally {
        filing.current -= 1;
      }
      return;
    }
    // Without the id of the study there is nothing to link, so this stops before the request is
    // touched.
    const uploaded = asText((await pacsService.uploadDicom(picture))?.ParentStudy);
    if (!uploaded) throw new Error('Upload succeeded but no study id was returned.');
    await imagingRequestsService.linkPacs(id, uploaded);
    await reload.reload();
  };
  // The addition is put onto the latest report and not onto the one on the page, so an amendment
  // that a colleague signed in between stays. Without a user's name the author is "Radiology".
  const amend = async (addition: string, resultStatus: string) => {
    const author = getUserDisplayName(getCurrentUser() ?? {}, 'Radiology');
    await send(amended((await latest()).report, addition, { author, at: timeNow(), resultStatus }));
    await reload.reload();
  };

  // Asks before typed text is left behind. Publishing calls onDone directly and does not pass
  // through here.
  const goBack = async () => {
    if (await mayLeave()) onBack();
  };
  // The warnings below follow from this stage and from `untold`. After a critical report for
  // another facility is signed here, "sent" asks for the call until the signed row is loaded from
  // the server; from then on the row itself tells whether the doctor still has to be told.
  const stage = stageOf(row);
  /** The server has it, and alarms whoever has to know. */
  const isThere = stage === 'done' && !row.isUnsent && !reload.fromCache;
  // What was just signed may not have been loaded anew.
  const isToCall = isThere ? isUntold(row) : untold === 'sent';
  const steps = imagingSteps(row);
  // While the own report is being sent, the stage may turn to done before the draft counts as
  // saved. Without the test for busy, the writer's own signature would be shown as somebody
  // else's.
  const isOvertaken = stage === 'done' && draft.unsaved && !draft.busy;
  return (
    <>
      <PatientBar
        patient={patient}
        {...(isForOthers ? { allergies: { kind: 'notAsked' } } : known)}
        onBack={() => void goBack()}
        backLabel={BACK}
        place={isForOthers ? 'for another facility' : row.place}
      />
      <Oldness from={reload} />
      {untold === 'unsent' && !isThere && (
        <Untold>
          The report was saved without a connection. Tell {row.sourceLabel} now, by telephone or in person.
        </Untold>
      )}
      {isToCall && (
        <Untold>
          <Text size="sm" mb="xs">
            {row.sourceLabel} works at another facility. Call now.
          </Text>
          <StatusActions
            of={row}
            actions={[tellDoctor]}
            about={aboutExamination(row)}
            reload={reload}
            onDone={() => setUntold(undefined)}
          />
        </Untold>
      )}
      <BelowHead patientId={isForOthers ? '' : idOf(patient)}>
        <div className="im-two">
          <div>
            <PageCard title={examinationOf(row)} tools={<IMAGING_REQUEST_STATUSES.Badge of={row.status} />}>
              <FactList
                facts={[
                  ['Ordered', row.ordered.join(' · '), true],
                  ['Clinical notes', row.clinicalNotes, true],
                  ['Request', row.refId],
                  ['Priority', LAB_PRIORITIES.label(row.priority)],
                  ['Requested by', row.sourceLabel],
                  ['Requested', row.requestedAt && formatDateTime(row.requestedAt)],
                  ['Scheduled', row.scheduledAt && formatDateTime(row.scheduledAt)],
                  ['Room', row.room],
                  ['Technologist', row.technologistName],
                  ['Contrast medium', row.requiresContrast && 'Required'],
                  ['Instructions for the patient', row.patientInstructions, true],
                ]}
              />
              <div className="im-steps">
                <StatusActions of={row} actions={steps} about={aboutExamination(row)} reload={reload} />
              </div>
            </PageCard>
            <PageCard title="What has happened">
              <Timeline events={row.timeline} />
            </PageCard>
          </div>
          <div>
            <PageCard title="Images">
              <StudyPictures
                orthancStudyId={study.orthancStudyId}
                studyInstanceUid={draft.values.studyInstanceUid || study.studyInstanceUid}
                // What is for others travels with the report.
                onFile={stage === 'closed' || (isForOthers && stage !== 'reporting') ? undefined : file}
              />
            </PageCard>
            <PageCard title="Report">
              {stage === 'done' && <SignedReport report={report} onAmend={amend} />}
              {isOvertaken && (
                <Alert color="yellow" my="md">
                  This report was signed while you wrote yours, which was not sent. Add what is missing as an
                  amendment.
                </Alert>
              )}
              {stage === 'reporting' || isOvertaken ? (
                <ReportForm draft={draft} needsImpression={!isForOthers} />
              ) : (
                NO_REPORT[stage] && (
                  <Text size="sm" c="dimmed">
                    {NO_REPORT[stage]}
                  </Text>
                )
              )}
            </PageCard>
          </div>
        </div>
      </BelowHead>
    </>
  );
}
