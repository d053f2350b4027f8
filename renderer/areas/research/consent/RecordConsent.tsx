/*
 * Records that a candidate has consented to a trial, with the signed form as an image or a file.
 * RecordConsent loads the candidate and then the trial, and Recording keeps the answers in a
 * single `entry` object until they are saved. Saving runs in a fixed order: make sure which form
 * version was signed, get the signature, upload it, record the consent, and add a note for a
 * child. What was uploaded is remembered between tries, so a failure after the upload can be tried
 * again without storing the document twice.
 */
import { Alert, Button, Checkbox, FileInput, Group, Select, Text, TextInput } from '@mantine/core';
import { useRef, useState } from 'react';
import { serverNow } from '#core/http/serverTime';
import { Tag } from '#ui/badges/Tag';
import { YesNoChoice } from '#ui/clinical/SegmentChoice';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { type SignatureHandle, SignaturePad } from '#ui/inputs/SignaturePad';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { ScreenProps } from '#ui/shell/screen';
import { StoredDocument } from '../pieces';
import { concernText, noContactReason } from '../pipeline/candidateRules';
import type { Candidate, ConsentForm, Trial } from '../services/researchRecords';
import { againstTakingPart, CONSENT_CHECKLIST, recruitmentHalt } from '../services/researchRules';
import { type ConsentDraft, researchService } from '../services/researchService';
import { usePlace } from '../usePlace';
import { useWaiting } from '../useWaiting';
import {
  type ConsentEntry,
  canSign,
  consentBody,
  freeItems,
  missingIn,
  REQUIRED_ITEMS,
} from './consentRules';

/**
 * The choice decides where the signature comes from: 'screen' reads the signature pad, the other
 * two take an uploaded file, and 'thumbprint' asks for a witness as well.
 */
const METHODS: { value: ConsentDraft['signatureMethod']; label: string }[] = [
  { value: 'screen', label: 'Sign on screen' },
  { value: 'paper', label: 'Upload signed paper form' },
  { value: 'thumbprint', label: 'Thumbprint with witness' },
];

/**
 * Undefined when no form is marked as current; the page then says that the trial has no approved
 * form.
 */
const currentOf = (trial: Trial) => trial.consentForms.find(({ isCurrent }) => isCurrent);

/**
 * In years. At 17 a parent or guardian signs, at 18 the participant does.
 */
const OF_AGE = 18;

interface RecordConsentProps extends ScreenProps {
  candidateId: string;
}

/** Takes down that somebody has agreed to be part of a trial, and keeps the signed form. */
export function RecordConsent({ candidateId, onNavigate }: RecordConsentProps) {
  // The two requests can't run side by side, since the trial's id is known only from the
  // candidate. Loading them as one means Recording starts with both.
  const both = useLoaded({
    choice: [candidateId],
    load: async signal => {
      const candidate = await researchService.getCandidate(candidateId, signal);
      return { candidate, trial: await researchService.getStudy(candidate.studyId, signal) };
    },
  });
  // Undefined until the candidate has loaded, as the study code is not known before.
  usePlace(both.data && `Consent ${both.data.candidate.studyCode}`);
  return (
    <Loaded from={both} failed="The candidate could not be loaded.">
      {({ candidate, trial }) => (
        <Recording
          key={candidate._id}
          candidate={candidate}
          trial={trial}
          onLeave={() => onNavigate('candidate', { candidateId })}
        />
      )}
    </Loaded>
  );
}

/**
 * `onLeave` serves both ways out, cancelling and a finished save.
 */
interface RecordingProps {
  candidate: Candidate;
  trial: Trial;
  onLeave: () => void;
}

function Recording({ candidate, trial, onLeave }: RecordingProps) {
  const { studyCode, contact, age } = candidate;
  // An unknown age doesn't count as a child, so the notice about a guardian and the later note
  // appear only for a known age under 18.
  const signsForChild = age !== undefined && age < OF_AGE;
  // The form that lies on the table, though a newer one may come meanwhile.
  const [form] = useState(() => currentOf(trial));
  const languages = form?.languages ?? [];
  // The untouched state, kept as one object for the life of the page. The language is the one the
  // candidate is spoken to in if the form exists in it, otherwise the form's first, otherwise
  // empty. With forms in 'en' and 'fr' and a contact language of 'sw', it starts at 'en'.
  const [first] = useState<ConsentEntry>(() => ({
    language: languages.find(each => each === contact?.language) ?? languages[0] ?? '',
    checks: {},
    items: {},
    method: 'screen',
    isSigned: false,
    file: null,
    witness: '',
  }));
  // Starts as the very object in `first`, which the check for unsaved changes relies on.
  const [entry, setEntry] = useState(first);
  // Filled only while the pad is drawn, that is with the method 'screen'; hence the `?.` where it
  // is read.
  const pad = useRef<SignatureHandle>(null);
  // The last upload: what was uploaded, its key, and the time of consent that goes with it. A ref
  // and not state, because it has to outlast a failed save but changes nothing on the screen.
  const stored = useRef<{ of: unknown; key: string; consentedAt: string }>(undefined);
  // Compares objects and not their contents. Each `set` makes a new object, so ticking a box and
  // unticking it again still counts as a change.
  const guard = useUnsaved(entry !== first);
  const prompt = usePrompt();
  const waiting = useWaiting();
  // Works from the latest state, so two changes in one event both count. It merges at the top
  // level only, so the callers copy `checks` and `items` themselves.
  const set = (changes: Partial<ConsentEntry>) => setEntry(before => ({ ...before, ...changes }));
  // A text on what is still to be filled in, shown beside the button; while there is one, saving
  // is disabled.
  const missing = missingIn(entry, form);
  const forbidden = noContactReason(candidate);
  const isWaiting = waiting.hasConsent(candidate._id);
  // Who takes part already signs a newer form, and stays where they are.
  const isFirst = candidate.stage === 'contacted';
  // A halt stops somebody who is only now joining. For someone further on who signs a newer form
  // it is looked at only if the trial is closed, so a pause in recruiting doesn't keep them from
  // signing.
  const halt = isFirst || trial.status === 'closed' ? recruitmentHalt(trial) : undefined;
  // Shown as a warning and not part of `isPossible`: these concerns don't disable the button.
  const against = isFirst ? againstTakingPart(candidate) : [];
  // Whether consent can be taken from this candidate at all, apart from what is still blank in the
  // form. The hint from `missing` is shown only when this is true, since filling in fields would
  // not help otherwise.
  const isPossible = canSign(candidate) && !forbidden && !isWaiting && !halt;

  /** A newer form may have become current while this one was being signed: the scan says which one it was. */
  async function signedForm(): Promise<ConsentForm | undefined> {
    // Loads the trial again at the moment of saving, because the `trial` prop may be as old as the
    // page.
    const now = currentOf(await researchService.getStudy(trial._id));
    // The same form, or none that is current any more, needs no question. If version 2 was shown
    // and version 3 is now current, the question follows.
    if (!now || now._id === form?._id) return form;
    const isOld = await prompt.confirm({
      title: 'Which consent form was signed?',
      message: `Version ${now.version} has become the current form while this page was open. ${studyCode} was shown version ${form?.version}. If that one was signed, it is recorded as such, and the new version has to be signed at the next visit.`,
      confirmLabel: `Version ${form?.version} was signed`,
      cancelLabel: 'Not saved yet',
    });
    // The result is the form that was shown, or nothing. The newer form is never put in its place,
    // because the participant hasn't seen it.
    return isOld ? form : undefined;
  }
  // Resolves to the message for the user, or to '' when the question about the form was not
  // confirmed.
  const save = useAction(
    async () => {
      // Comes before the upload, so that stopping here leaves no document behind.
      const signed = await signedForm();
      if (!signed) return '';
      const paper =
        entry.method === 'screen' ? pad.current?.toFile(`consent-signature-${studyCode}.png`) : entry.file;
      if (!paper) throw new Error("Capture the participant's signature");
      // What was stored at a try that failed later is not stored a second time.
      const drawn = entry.method === 'screen' ? pad.current?.toDataURL() : paper;
      // A drawing is compared by its data URL, which is equal as long as the drawing is, and an
      // uploaded form by its File object. At the first try nothing is stored, so the upload runs;
      // after a new drawing or another file it runs again.
      if (stored.current?.of !== drawn) {
        // Taken before the upload and kept with the key. A second try with the same signature
        // therefore sends the time of the first, not of the try that succeeded.
        const consentedAt = serverNow().toISOString();
        const { key } = await researchService.uploadDocument(paper);
        stored.current = { of: drawn, key, consentedAt };
      }
      // Filled at this point, either just now or by an earlier try.
      const { key, consentedAt } = stored.current!;
      // If this fails, `stored` keeps the key, and the next try comes straight here without
      // another upload.
      await researchService.recordConsent(candidate, { ...consentBody(entry, signed, key), consentedAt });
      // For a child a note is added, since the consent is otherwise recorded in the same way as an
      // adult's.
      if (!signsForChild) return `Consent of ${studyCode} recorded`;
      const note = 'Signed by a parent or guardian';
      // The consent is already recorded here, so a note that fails must not make the save look
      // failed: a second try would record the consent again. The second handler turns the failure
      // into a message that asks for the note to be added by hand.
      return researchService.addNote(candidate, note).then(
        () => `Consent of ${studyCode} recorded`,
        () => `Consent of ${studyCode} recorded. Add the note "${note}": it could not be saved.`,
      );
    },
    {
      done: told => told,
      onDone: told => {
        // An empty text means that nothing was saved, so the page stays open with its entries.
        if (!told) return;
        // Comes before leaving, so that the entries no longer count as unsaved when the page
        // closes.
        guard.saved();
        onLeave();
      },
    },
  );
  // The fieldset is disabled during a save, so the entries can't change under it. A required item
  // is true or null and never false, whereas a free one can be answered with no. Changing the
  // method drops the signature and the file, as they belong to the former method, but keeps a
  // witness name already typed.
  return (
    <>
      <PageHeader
        title="Record research consent"
        detail={`${studyCode} · ${trial.title} (${trial.protocolNumber})`}
      />
      {forbidden && (
        <Alert role="alert" color="red" mb="md" title="No contact">
          {forbidden}
        </Alert>
      )}
      {halt && (
        <Alert role="alert" color="red" mb="md">
          {halt}
        </Alert>
      )}
      {against.length > 0 && (
        <Alert role="alert" color="red" mb="md">
          {concernText(against)}
        </Alert>
      )}
      {isWaiting && (
        <Alert color="yellow" mb="md">
          A consent of {studyCode} is saved on this computer already, and sent once there is a connection.
        </Alert>
      )}
      {!canSign(candidate) && (
        <Alert color="yellow" mb="md">
          Consent is recorded once the participant has been contacted. {studyCode} is {candidate.stage}.
        </Alert>
      )}
      {!form && (
        <Alert color="red" mb="md">
          This trial has no approved consent form yet. Add one on the trial's Consent tab.
        </Alert>
      )}
      <div className="rs-consent">
        <fieldset className="rs-column" disabled={save.busy}>
          <PageCard title="1. Form and language">
            <Group align="end" mb="md">
              <div>
                <Text size="sm" fw={500}>
                  Consent form
                </Text>
                <Text size="sm" lh="36px">
                  Version {form?.version || '–'} (current)
                </Text>
              </div>
              {form?.fileKey && <StoredDocument name="Open form" documentKey={form.fileKey} />}
              <Select
                label="Language"
                withAsterisk
                data={languages}
                allowDeselect={false}
                value={entry.language || null}
                onChange={language => set({ language: language ?? '' })}
              />
            </Group>
            {contact?.language && !languages.includes(contact.language) && (
              <Text size="sm" mb="md">
                {studyCode} is spoken to in {contact.language}. There is no approved form in that language.
              </Text>
            )}
            <div className="rs-ticks">
              {CONSENT_CHECKLIST.map(({ key, label }) => (
                <Checkbox
                  key={key}
                  label={label}
                  checked={entry.checks[key] ?? false}
                  onChange={event => set({ checks: { ...entry.checks, [key]: event.currentTarget.checked } })}
                />
              ))}
            </div>
          </PageCard>
          <PageCard title="2. What the participant agrees to" flush>
            <ul className="rs-questions">
              {REQUIRED_ITEMS.map(({ key, label }) => (
                <li key={key}>
                  <Checkbox
                    label={
                      <>
                        {label} <Tag color="info">Required · Yes</Tag>
                      </>
                    }
                    checked={entry.items[key] === true}
                    onChange={event =>
                      set({ items: { ...entry.items, [key]: event.currentTarget.checked || null } })
                    }
                  />
                </li>
              ))}
              {freeItems(form).map(({ key, label }) => (
                <li key={key}>
                  <YesNoChoice
                    label={label}
                    value={entry.items[key] ?? null}
                    onChange={answer => set({ items: { ...entry.items, [key]: answer } })}
                  />
                </li>
              ))}
            </ul>
          </PageCard>
          <PageCard title="3. Signature">
            <ViewTabs
              label="How it is signed"
              value={entry.method}
              onChange={method => set({ method, isSigned: false, file: null })}
              options={METHODS}
            />
            {signsForChild && (
              <Alert color="yellow" mt="md">
                {studyCode} is a child of {age} y: a parent or guardian signs, with their own name on the
                form.
              </Alert>
            )}
            <div className="rs-signature">
              {entry.method === 'screen' ? (
                <SignaturePad
                  ref={pad}
                  placeholder="Participant signs here"
                  showESignature={false}
                  onSignedChange={isSigned => set({ isSigned })}
                />
              ) : (
                <>
                  <FileInput
                    label={
                      entry.method === 'paper'
                        ? 'Photo or scan of the signed form'
                        : 'Photo or scan of the thumbprinted form'
                    }
                    description="PDF or image. Stored with the consent record; only research staff can open it."
                    withAsterisk
                    accept="application/pdf,image/*"
                    placeholder="Choose a PDF or a picture"
                    clearable
                    value={entry.file}
                    onChange={file => set({ file })}
                  />
                  {entry.method === 'thumbprint' && (
                    <TextInput
                      label="Witness name"
                      description="Someone independent of the study team who saw the participant make their mark."
                      withAsterisk
                      maxLength={200}
                      mt="md"
                      value={entry.witness}
                      onChange={event => set({ witness: event.currentTarget.value })}
                    />
                  )}
                </>
              )}
            </div>
          </PageCard>
          <ActionError of={save} />
          <Group justify="flex-end">
            {isPossible && missing && (
              <Text size="sm" c="dimmed">
                {missing}
              </Text>
            )}
            <Button variant="default" onClick={() => guard.leave(onLeave)}>
              Cancel
            </Button>
            <Button disabled={!isPossible || Boolean(missing) || save.busy} onClick={() => save.run()}>
              {save.busy ? 'Saving…' : isFirst ? 'Save consent and move to Consented' : 'Save consent'}
            </Button>
          </Group>
        </fieldset>
        <PageCard title="What saving does">
          <div className="rs-explained">
            <p>
              Stores the signed form against the participant and the trial, records the form version and
              language{isFirst && `, moves ${studyCode} to Consented`}, and writes the event to the audit log.
            </p>
            <p>
              The answer about future contact updates the patient's research contact preference everywhere in
              Velto.
            </p>
            <p>To record a withdrawal, use the trial's Consent tab.</p>
          </div>
        </PageCard>
      </div>
    </>
  );
}
