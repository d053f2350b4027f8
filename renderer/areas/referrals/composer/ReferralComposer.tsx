/*
 * Leads the user through writing a referral, sends it and then handles what remains: messages,
 * papers to print and attachments. Edits are merged into one draft; useDestination turns that
 * draft and the latest vitals into the judged version, which the steps show, the checks test and
 * the payload is built from. After sending, the dialog closes, offers the papers for an outside
 * facility, or stays open with a warning when an emergency could not get through. Typed texts can
 * be kept between openings unless the referral is confidential.
 */
import { Button, Group } from '@mantine/core';
import { useMemo, useState } from 'react';
import { patientOf } from '#areas/patients/services/patient';
import { patientService } from '#areas/patients/services/patientService';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { usePatientRecord } from '#areas/patients/services/usePatientRecord';
import { whereNow } from '#areas/patients/shared/presentVisit';
import { usePresentVisit } from '#areas/patients/shared/usePresentVisit';
import { latestVitals } from '#areas/patients/shared/vitals/latestVitals';
import { isAdminUser } from '#core/access/accessControl';
import { inOtherWords } from '#core/http/ApiError';
import { type Fields, idOf } from '#core/kit/answers';
import { today } from '#core/kit/dates';
import { getCurrentUser, getFacilityName } from '#core/session/sessionStore';
import { ActionError } from '#ui/data/ActionError';
import { Below } from '#ui/data/Below';
import { waitingText } from '#ui/data/tellDone';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { useKeptDraft } from '#ui/dialogs/keptTyping';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { Toast } from '#ui/feedback/Toast';
import { Steps } from '#ui/page/Steps';
import { PatientTitle } from '#ui/people/PatientBar';
import { patientDeath } from '#ui/people/patientIdentity';
import { TransferLogisticsFields } from '../case/transfer/TransferLogisticsFields';
import { EMPTY_TRANSFER } from '../case/transfer/transferRules';
import type { HistoryPreview, Referral } from '../services/referral';
import { referralsService } from '../services/referralsService';
import { HistorySharingPanel } from '../sharing/HistorySharingPanel';
import { vitalsToAttach } from './attachedVitals';
import { DestinationStep } from './DestinationStep';
import { OpenReferrals, useReferralsUnderWay } from './OpenReferrals';
import { PrintAfterSending } from './PrintAfterSending';
import { ReasonStep } from './ReasonStep';
import { ReviewStep } from './ReviewStep';
import {
  buildReferralPayload,
  type ComposerStep,
  placeNameOf,
  type ReferralDraft,
  type ReferralMode,
  referralCreateErrorMessage,
  validateReferralStep,
  visibleComposerSteps,
} from './referralDraft';
import { sendAttachments } from './sendAttachments';
import { useDestination } from './useDestination';
import '../referrals.css';

/**
 * Both id forms are optional because callers hold patients of different shapes; the composer reads
 * the id through idOf.
 */
export interface ReferredPatient {
  id?: string;
  _id?: string;
  name?: string;
  mrn?: string;
}

/** Where a referral begins, as the screen that opens it knows it. */
export interface ReferralStartPreset {
  /**
   * The mode, priority, texts and referring department are copied into the draft when the composer
   * opens, so changing them in the preset later has no effect.
   */
  mode?: ReferralMode;
  /** Codes of department templates: "GYNECOLOGY", "EMERGENCY". */
  departmentTemplates?: readonly string[];
  outsideSearch?: string;
  priority?: string;
  reasonShort?: string;
  reasonForReferral?: string;
  /** The department that refers, where it is another than the sender's own: a clinic in which they help out. */
  fromDepartmentId?: string;
  /** What is written stays nowhere on this device before it is sent. */
  isConfidential?: boolean;
}

export interface ReferralComposerProps {
  patient: ReferredPatient;
  preset?: ReferralStartPreset;
  onClose: () => void;
  /** The referral as the server, or this device, has it. */
  onReferralCreated?: (referral: Referral) => void;
}

/**
 * The texts that are kept between openings. The type below is derived from this list, so a new
 * name here extends both.
 */
const TEXTS = ['reasonShort', 'reasonForReferral', 'diagnosis', 'clinicalSummary', 'notes'] as const;
type ReferralTexts = Partial<Record<(typeof TEXTS)[number], string>>;

/**
 * Modes without an entry, internal and facility, give undefined, so the sharing panel gets no
 * pathway for them.
 */
const PATHWAYS: Partial<Record<ReferralMode, string>> = { outside: 'external', return: 'back_referral' };
const READING_TIME = 7000;

/** What is told of a referral that the server has. */
function tellSent(mode: ReferralMode, { status, referralNumber = '' }: Referral): void {
  // With number R-12 the message begins "Referral R-12 saved."; without one the extra space goes
  // too and it reads "Referral saved." A plain outside referral gets no message here, because the
  // printing view already says that it is recorded.
  if (status === 'pending_share_approval') {
    const which = referralNumber && `${referralNumber} `;
    Toast.warning(
      `Referral ${which}saved. It shares more history than clinicians can share alone, so it will be sent once an Admin approves it.`,
      READING_TIME,
    );
  } else if (mode !== 'outside' && referralNumber) Toast.success(`Referral ${referralNumber} sent.`);
}

/** Sends a patient to another department, facility or country, with the history that should go along. */
export function ReferralComposer({ patient, preset, onClose, onReferralCreated }: ReferralComposerProps) {
  const patientId = idOf(patient);
  // Built once and never replaced: this very object is what the draft is compared with to see
  // whether anything was changed.
  const [first] = useState<ReferralDraft>(() => ({
    patientId,
    mode: preset?.mode ?? 'internal',
    priority: preset?.priority ?? 'routine',
    reasonShort: preset?.reasonShort,
    reasonForReferral: preset?.reasonForReferral,
    fromDepartmentId: preset?.fromDepartmentId,
    referralDate: today(),
    // As the share step shows it before anybody changes it.
    consent: {},
  }));
  const [draft, setDraft] = useState(first);
  const [files, setFiles] = useState<File[]>([]);
  // Holds the preview together with the mode and priority it was made for, so that an outdated one
  // can be recognised.
  const [preview, setPreview] = useState<{ of: string; data?: HistoryPreview }>();
  const [printed, setPrinted] = useState<Referral>();
  // An emergency that could not leave this device. Like a printed referral it ends the writing:
  // the steps give way to a final view.
  const [isStranded, setIsStranded] = useState(false);
  const isSent = printed !== undefined || isStranded;
  // Any call of change creates a new object, so typing a word and deleting it again still counts
  // as unsaved. Files are counted apart because they are outside the draft. Once sent, nothing is
  // left to lose.
  const guard = useUnsaved((draft !== first || files.length > 0) && !isSent);
  // Merges into the newest state and not into the draft of this render, so two changes made before
  // the next render are both kept.
  const change = (changes: Partial<ReferralDraft>) => setDraft(before => ({ ...before, ...changes }));

  // The open chart has it already: whose referral it is stands there at once.
  const { data: answer } = usePatientRecord(patientId);
  // Keeps the same record object between renders as long as the answer is the same.
  const record = useMemo(() => patientOf.oneOrNone(answer), [answer]);
  const vitals = useLoaded({
    choice: [patientId],
    load: async signal => latestVitals(await patientService.getLatestVitals(patientId, signal)),
  });
  const openReferrals = useReferralsUnderWay(patientId);
  // The loaded record overrides what the caller passed. Until it arrives, spreading undefined adds
  // nothing and the caller's data stands.
  const known = { ...patient, ...(record as Fields | undefined) };
  const visit = usePresentVisit(patientId, record ?? patient);
  const { allergies } = usePatientAllergies({ _id: patientId, allergies: record?.allergies });

  // The vitals are added on the way in and not stored in the draft, so their arrival does not make
  // an untouched form count as unsaved.
  const destination = useDestination(
    { ...draft, vitals: vitalsToAttach(vitals.data) },
    preset?.departmentTemplates,
  );
  // From here on everything reads the judged version, while edits still go to the draft. Showing
  // one and sending the other would let the user confirm something different from what leaves.
  const { judged } = destination;
  const { mode, departmentId } = judged;
  // Undefined until the departments are loaded, so confidentiality that comes from the receiver
  // can only take effect after that.
  const receiver = destination.departments.data?.find(each => idOf(each) === departmentId);
  const isConfidential = preset?.isConfidential || receiver?.confidential;
  // Turns false as soon as a confidential department is chosen, not just when the preset says so;
  // the list of texts to keep is then empty.
  const isKept = !isSent && !isConfidential;
  const kept = { values: draft, change };
  const forget = useKeptDraft<ReferralTexts>(`referral of ${patientId}`, kept, isKept ? TEXTS : []);
  /** Another priority or kind of place may share something else, and need an approval. */
  const previewed = `${mode} ${judged.priority}`;

  const send = useAction(
    async () => {
      try {
        return await referralsService.create(
          buildReferralPayload(judged),
          isConfidential,
          placeNameOf(judged),
        );
      } catch (error) {
        // Rethrown with wording for the user, so the action still fails and the dialog can show
        // the reason above the steps.
        throw inOtherWords(error, referralCreateErrorMessage(error));
      }
    },
    {
      done: false,
      // The second argument tells that the referral is still waiting on this device and has not
      // reached the server. It decides between the messages, the final views and the way files are
      // handed over.
      onDone: async (referral, waits) => {
        // Marked as saved and forgotten before anything closes, so that leaving does not ask about
        // unsaved work and the texts do not return in the next referral for this patient.
        guard.saved();
        forget();
        const id = idOf(referral);
        // Somebody has to be ready for an emergency, whatever the line does.
        const isUnknownThere = waits && judged.priority === 'emergency';
        // A waiting emergency gets a view that has to be dismissed, because a passing message is
        // easily missed. A waiting routine referral gets only the message and the dialog closes.
        if (isUnknownThere) setIsStranded(true);
        else if (waits) Toast.warning(waitingText('Referral saved'), READING_TIME);
        else tellSent(mode, referral);
        // False while an approval is pending, while the referral waits for a connection, or when
        // it has no id. Papers are offered only when it is true; an outside referral that needs
        // approval just closes the dialog.
        const isOnItsWay = referral.status !== 'pending_share_approval' && id && !waits;
        if (mode === 'outside' && isOnItsWay) setPrinted(referral);
        else if (!isUnknownThere) onClose();
        // Runs after the dialog has closed or changed its view, so a slow upload does not hold the
        // user up. A problem is therefore told by a toast, which does not need the dialog.
        if (files.length > 0 && id) {
          const warning = await sendAttachments(id, patientId, files, waits);
          if (warning) Toast.warning(warning, 6000);
        }
        // Comes last, after the attachments, so a caller that reloads on this signal asks for the
        // referral once the uploads have been attempted.
        onReferralCreated?.(referral);
      },
    },
  );
  const step = { draft: judged, change, busy: send.busy };
  // Functions and not finished elements, so content is built only for the steps that are visible.
  // The Record type makes a step without content a compile error.
  const content: Record<ComposerStep, () => React.ReactNode> = {
    reason: () => <ReasonStep {...step} files={files} onFiles={setFiles} />,
    destination: () => (
      <DestinationStep
        {...step}
        destination={destination}
        patientPlace={whereNow(record ?? { away: '', besideMother: '' }, visit)}
        departmentTemplates={preset?.departmentTemplates}
        outsideSearch={preset?.outsideSearch}
      />
    ),
    // A change of scope or consent goes into the draft like any other edit. The preview is stored
    // with the mode and priority of the render that passed the callback.
    share: () => (
      <HistorySharingPanel
        patientId={patientId}
        priority={judged.priority}
        pathway={PATHWAYS[mode]}
        scope={judged.historyScope}
        onScopeChange={historyScope => change({ historyScope })}
        consent={judged.consent}
        onConsentChange={consent => change({ consent })}
        isAdmin={isAdminUser(getCurrentUser())}
        onPreview={data => setPreview({ of: previewed, data })}
      />
    ),
    // The draft has no transfer data until something is entered; the empty form stands in for
    // display and is not written back.
    transfer: () => (
      <TransferLogisticsFields
        form={judged.transfer ?? EMPTY_TRANSFER}
        onChange={transfer => change({ transfer })}
        disabled={send.busy}
      />
    ),
    // A preview made for "facility routine" is withheld once the pair reads "facility emergency",
    // so the review does not show what another priority would share. The lack of vitals is
    // reported only when loading failed with nothing to fall back on, not while it is still
    // running.
    review: () => (
      <ReviewStep
        draft={judged}
        destination={destination}
        preview={preview?.of === previewed ? preview.data : undefined}
        files={files}
        lacksVitals={vitals.error !== null && !vitals.data}
        facilityName={getFacilityName() ?? undefined}
      />
    ),
  };
  // Adds to the general validation one rule that it leaves open: the share step is incomplete
  // until a history scope is set, even if nobody opened it.
  const problemOf = (key: ComposerStep): string => {
    const problem = validateReferralStep(key, judged);
    // The usual choice is made when the step opens; a referral that passed it by would go out without any history.
    return problem || (key === 'share' && !judged.historyScope ? 'Check what is shared.' : '');
  };
  // The two final states exclude each other: papers are offered only for a referral that is not
  // waiting, and the stranded view only for one that is.
  const title = printed ? 'Papers for the patient' : isStranded ? 'Not sent yet' : 'New referral';
  const death = patientDeath(known);
  // A recorded death is checked first and replaces the whole form, whatever else is going on. The
  // steps are derived from the judged mode and priority, so changing either can add or remove some
  // while the user is writing.
  return (
    <Dialog
      title={<PatientTitle title={title} patient={known} allergies={allergies} />}
      size={880}
      className="rf-composer"
      busy={send.busy}
      onLeave={guard.leave}
      onClose={onClose}
    >
      {death ? (
        <p className="rf-note" data-kind="blocked">
          {death}: no referral can be written.
        </p>
      ) : isStranded ? (
        <NotSentYet onClose={onClose} />
      ) : printed ? (
        <PrintAfterSending referral={printed} onClose={onClose} />
      ) : (
        <>
          <ActionError of={send} />
          <OpenReferrals of={openReferrals} />
          {/* The vitals that go along make its first step higher. */}
          <Below of={[openReferrals, vitals]}>
            <Steps
              steps={visibleComposerSteps(mode, judged.priority).map(({ key, label }) => ({
                id: key,
                label,
                content: content[key](),
                problem: problemOf(key) || undefined,
              }))}
              submit="Send referral"
              busy={send.busy}
              onSubmit={() => send.run()}
            />
          </Below>
        </>
      )}
    </Dialog>
  );
}

/**
 * Replaces the form after an emergency was stored but not delivered. It has only a way out, as the
 * referral is already saved and sending it again would make a second one.
 */
const NotSentYet = ({ onClose }: { onClose: () => void }) => (
  <>
    <div className="rf-note" data-kind="blocked" role="alert">
      <p>
        <b>The receiving side does not know of this emergency yet. Phone them now.</b>
      </p>
      <p>The referral waits on this device and is sent once there is a connection.</p>
    </div>
    <Group justify="flex-end" mt="lg">
      <Button onClick={onClose}>Done</Button>
    </Group>
  </>
);
