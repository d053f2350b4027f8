/*
 * Draws the five-step form that registers a trial or changes a stored one, and sends an optional
 * consent form along with it. TrialForm checks the permissions and, given an id, loads the record
 * before it mounts Fields, which holds all the editing state. Most inputs live in one draft, while
 * the consent version, languages and file have state of their own, as they go out in a separate
 * call that needs the trial's id. Both save buttons run the same path: note the next screen,
 * submit the draft, write the trial, attach the consent form, then navigate.
 */
import {
  Alert,
  Button,
  Checkbox,
  CloseButton,
  FileButton,
  FileInput,
  Group,
  Select,
  SimpleGrid,
  Stack,
  Textarea,
  TextInput,
} from '@mantine/core';
import { IconUpload } from '@tabler/icons-react';
import { useRef, useState } from 'react';
import { typedList } from '#core/kit/words';
import { ActionErrors } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import type { RecordPart } from '#ui/dialogs/meanwhileRules';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { useDraft } from '#ui/dialogs/useDraft';
import { Toast } from '#ui/feedback/Toast';
import { DateInput } from '#ui/inputs/DateInput';
import { NumberField } from '#ui/inputs/NumberField';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { type Step, Steps } from '#ui/page/Steps';
import type { ScreenProps } from '#ui/shell/screen';
import { StoredDocument } from '../pieces';
import { researchService } from '../services/researchService';
import { useResearch } from '../shared/researchProfile';
import { STUDY_TYPES, studyRoleLabel, TRIAL_PHASES } from '../vocabulary';
import { StudyTeamEditor } from './StudyTeamEditor';
import { BLANK_TRIAL, buildTrialPayload, stillKept, type TrialFields, trialFields } from './trialForm';

/**
 * Shared by the picker for approval papers and the one for the consent form; the browser uses it
 * to filter its file dialog.
 */
const PAPERS = 'application/pdf,image/*';
/**
 * One sentence for three places: the draft as a whole, the field that is empty, and the problem
 * shown at the first step.
 */
const NAMELESS = 'Give the trial a title and protocol number';

/** What belongs together, or holds more than texts, as people are asked about it after a colleague's change. */
const PARTS: readonly RecordPart<TrialFields>[] = [
  { label: 'Study type', fields: ['studyType'], text: form => STUDY_TYPES.label(form.studyType) },
  { label: 'Recruitment', fields: ['recruitmentOpens', 'recruitmentCloses'] },
  { label: 'Ethics approval', fields: ['ethicsCommittee', 'ethicsReference', 'ethicsExpiresAt'] },
  {
    label: 'Documents',
    fields: ['documents'],
    // Documents are objects, so they need a text of their own to be shown; the names tell people
    // more than the storage keys would.
    text: form => form.documents.map(({ name }) => name).join(', '),
  },
  {
    label: 'Study team',
    fields: ['team'],
    // The role is part of the text, so that a member whose role alone was changed reads
    // differently before and after.
    text: form => form.team.map(each => `${each.name} (${studyRoleLabel(each.studyRole)})`).join(', '),
  },
];

interface TrialFormProps extends ScreenProps {
  /** None for a new trial. */
  studyId?: string;
}

/** Registers a trial, or changes one. */
export function TrialForm({ studyId, onNavigate }: TrialFormProps) {
  const { can } = useResearch();
  // Loaded once: what colleagues save meanwhile is asked about when this is saved.
  const trial = useLoaded({
    choice: [studyId],
    when: Boolean(studyId),
    // The assertion on the id rests on the `when` above, which is false for a new trial. The
    // record is turned into form fields here, so Fields gets the same shape as BLANK_TRIAL.
    load: async signal => trialFields(await researchService.getStudy(studyId!, signal)),
  });
  // This return has to stay below the hooks, since React needs them to run in the same order on
  // each render.
  if (!can('createStudies') && !can('editStudies'))
    return <Alert color="red">You do not have permission to register trials.</Alert>;
  // The key makes React mount Fields anew when another trial is opened; otherwise its first values
  // and the id it remembers would carry over from the trial before. A new trial has nothing to
  // load and starts from the blank fields at once.
  return (
    <>
      <PageHeader
        title={studyId ? 'Edit trial' : 'Register a new trial'}
        detail="A trial cannot start recruiting until ethics approval is recorded and the PI approves its eligibility criteria."
      />
      {studyId ? (
        <Loaded from={trial} failed="The trial could not be loaded.">
          {first => <Fields key={studyId} studyId={studyId} first={first} onNavigate={onNavigate} />}
        </Loaded>
      ) : (
        <Fields first={BLANK_TRIAL} onNavigate={onNavigate} />
      )}
    </>
  );
}

interface FieldsProps extends Pick<ScreenProps, 'onNavigate'> {
  /**
   * Tells editing from registering for as long as the form is open. It stays undefined even after
   * a new trial has got its id, which is then held in `made`.
   */
  studyId?: string;
  /**
   * Counts only when the form mounts; a later value is ignored.
   */
  first: TrialFields;
}

/**
 * The steps merely read and write the draft, the consent state and the chosen file. Approval
 * papers are uploaded as soon as they are picked, but the trial refers to them only after a save;
 * the consent form is uploaded during the save itself.
 */
function Fields({ studyId, first, onNavigate }: FieldsProps) {
  // What is shown at first stays, though the record behind it is looked at again.
  const [begin] = useState(first);
  /** A trial that was registered while the rest failed: the next press changes it, and makes no second one. */
  const made = useRef(studyId);
  // A ref and not state, because `save` sets it right before submitting and `onDone` must read the
  // new value without waiting for a render.
  const goesTo = useRef<'trial' | 'cohort'>('trial');
  // A new trial starts at version 1, a stored one with a blank version. Both texts are sent only
  // together with a file.
  const [consent, setConsent] = useState({ version: studyId ? '' : '1', languages: 'English' });
  // Waits in the window until the trial is saved, because the consent form can't be attached
  // before there is an id.
  const [file, setFile] = useState<File | null>(null);
  // The file is not part of the draft, so it has to be reported as unsaved separately; otherwise
  // leaving with just a file chosen would look like leaving an unchanged form.
  const sheet = useUnsaved(file !== null);

  // Takes the id as an argument, since that of a new trial is known only once the server has
  // answered.
  const addForm = async (id: string) => {
    // The consent form is optional: without a file the save goes on and nothing is attached.
    if (!file) return;
    // The upload comes first, as the consent form's entry points to the stored file by its key.
    const { key, name } = await researchService.uploadDocument(file);
    // A version of nothing but spaces goes out as '1'. The languages are split at the commas, so
    // "English, French" becomes two entries.
    await researchService.addConsentForm(id, {
      version: consent.version.trim() || '1',
      languages: typedList(consent.languages),
      fileKey: key,
      fileName: name,
    });
    // Reached only when both calls succeeded. After a failure the file stays chosen for the next
    // press, and after a success another press can't attach it twice.
    setFile(null);
    // The cleared file shows up only in the next render, so the unsaved mark is lifted here
    // directly, before the save ends and the screen changes.
    sheet.saved();
  };
  // Holds the form's values and runs the save: `check` finds what is missing, `meanwhile` fetches
  // the stored record for comparison, `save` writes, and `onDone` gets what `save` returned.
  const draft = useDraft({
    first: begin,
    wrong: NAMELESS,
    // Spreading `false` adds nothing, so the result names just the fields that fail: a title of
    // two spaces with the number "P-1" gives an error for the title alone, and two filled fields
    // give an empty object.
    check: ({ title, protocolNumber }) => ({
      ...(!title.trim() && { title: NAMELESS }),
      ...(!protocolNumber.trim() && { protocolNumber: NAMELESS }),
    }),
    meanwhile: studyId
      ? {
          // Passes through the same conversion as the first load, so that dates, lists and the
          // target can be compared like with like.
          read: async () => trialFields(await researchService.getStudy(studyId)),
          parts: PARTS,
        }
      : undefined,
    // The order matters: the trial is written first, its id is remembered, and only then is the
    // consent form attached. `before` falls back to the values the form opened with.
    save: async (form, before = begin) => {
      const id = made.current;
      // The flag decides what happens to emptied texts. On a change an empty sponsor is sent and
      // clears the stored one; on a registration it is left out. A retry after a half-finished
      // registration counts as a change.
      const saved = id
        ? await researchService.updateStudy(id, buildTrialPayload(form, false))
        : await researchService.createStudy(buildTrialPayload(form, true));
      // Must stand before the consent form is attached: if that step throws, the id is already
      // kept for the next press. An answer without an id leaves the known one in place.
      made.current = saved._id || id;
      // Without an id there is nothing to attach the consent form to and no trial page to open, so
      // the save stops with a message that leads to the list.
      if (!made.current) throw new Error('The trial was registered. Open it from the list of trials.');
      await addForm(made.current);
      // Concerns stored trials only, as a new one has no earlier values. If the target was 25 and
      // is now empty, the list holds "the enrolment target".
      const kept = studyId ? stillKept(form, before) : [];
      // A warning and not an error: everything else has been saved, and the form still closes.
      if (kept.length > 0)
        Toast.warning(`Only changed, never emptied: the server still has ${kept.join(', ')}.`);
      // Handed to `onDone`, which thereby can open a trial that had no id when the form was
      // opened.
      return made.current;
    },
    done: studyId ? 'Trial saved' : 'Trial registered as a draft',
    onDone: id => onNavigate(goesTo.current, { studyId: id }),
  });
  const { field, tick, values, change } = draft;
  const upload = useAction(
    async (paper: File) => {
      const stored = await researchService.uploadDocument(paper);
      // Each paper added here gets the same kind, be it the letter or the protocol. The change is
      // made in the draft only, so the trial itself is untouched until a save.
      change({ documents: [...values.documents, { ...stored, kind: 'approval' }] });
    },
    { done: false, failed: 'Upload failed' },
  );
  // The target has to be set before submitting, because `onDone` reads it when the save has
  // succeeded.
  const save = (next: 'trial' | 'cohort') => {
    goesTo.current = next;
    draft.submit();
  };
  // Saving waits for a running upload, as the paper joins the documents only at its end and would
  // be left out of the payload. Cancel looks at the draft alone and stays usable meanwhile.
  const busy = draft.busy || upload.busy;

  // Built anew on each render from the current values. Only the first step can report a problem,
  // matching `check`, which asks for nothing but title and protocol number. The departments field
  // is drawn only while alerts are on, but its text stays in the draft when it is hidden and is
  // sent as well.
  const steps: Step[] = [
    {
      id: 'protocol',
      label: 'Protocol',
      problem: values.title.trim() && values.protocolNumber.trim() ? undefined : NAMELESS,
      content: (
        <PageCard title="1. Protocol">
          <TextInput label="Trial title" withAsterisk maxLength={300} mb="md" {...field('title')} />
          <SimpleGrid cols={3}>
            <TextInput label="Protocol number" withAsterisk maxLength={80} {...field('protocolNumber')} />
            <Select
              label="Phase"
              placeholder="Not applicable"
              data={[...TRIAL_PHASES]}
              clearable
              {...field('phase')}
            />
            <Select
              label="Study type"
              data={STUDY_TYPES.options}
              allowDeselect={false}
              {...field('studyType')}
            />
            <TextInput label="Sponsor" maxLength={200} {...field('sponsor')} />
            <TextInput label="Therapeutic area" maxLength={120} {...field('therapeuticArea')} />
            <TextInput label="Registry number" maxLength={80} {...field('registryNumber')} />
            <NumberField
              label="Enrolment target at this site"
              min={1}
              decimals={0}
              {...field('enrolmentTarget')}
            />
            <DateInput label="Recruitment opens" max="" {...field('recruitmentOpens')} />
            <DateInput label="Recruitment closes" max="" {...field('recruitmentCloses')} />
          </SimpleGrid>
        </PageCard>
      ),
    },
    {
      id: 'ethics',
      label: 'Ethics and approvals',
      content: (
        <PageCard title="2. Ethics and approvals">
          <SimpleGrid cols={2} mb="md">
            <TextInput label="Ethics committee" maxLength={200} {...field('ethicsCommittee')} />
            <TextInput label="Approval reference" maxLength={120} {...field('ethicsReference')} />
            <DateInput label="Approval expires" max="" {...field('ethicsExpiresAt')} />
            <TextInput label="National regulator approval" maxLength={200} {...field('regulatorApproval')} />
          </SimpleGrid>
          <fieldset className="rs-papers">
            <legend>Approval letter and approved protocol (PDF)</legend>
            <small>Stored with the trial; only research staff can open them.</small>
            <Group gap="xs">
              {values.documents.map(paper => (
                <Group key={paper.key} gap={2} wrap="nowrap">
                  <StoredDocument name={paper.name} documentKey={paper.key} />
                  <CloseButton
                    size="sm"
                    // What is uploaded just now joins the list as it stood there when it began.
                    disabled={upload.busy}
                    aria-label={`Remove ${paper.name}`}
                    onClick={() =>
                      change({ documents: values.documents.filter(({ key }) => key !== paper.key) })
                    }
                  />
                </Group>
              ))}
              <FileButton
                accept={PAPERS}
                onChange={paper => {
                  // The picker can report null instead of a file, and then nothing is uploaded.
                  // The promise is not awaited, because the outcome is shown through `upload`
                  // itself.
                  if (paper) void upload.run(paper);
                }}
              >
                {props => (
                  <Button
                    {...props}
                    variant="default"
                    size="xs"
                    leftSection={<IconUpload size={14} />}
                    disabled={busy}
                  >
                    {upload.busy ? 'Uploading…' : 'Upload files'}
                  </Button>
                )}
              </FileButton>
            </Group>
          </fieldset>
        </PageCard>
      ),
    },
    {
      id: 'team',
      label: 'Study team',
      content: (
        <PageCard title="3. Study team">
          <StudyTeamEditor team={values.team} setTeam={team => change({ team })} />
        </PageCard>
      ),
    },
    {
      id: 'eligibility',
      label: 'Eligibility and consent',
      content: (
        <PageCard title="4. Eligibility and consent">
          <Textarea
            label="Eligibility text from the protocol"
            description="Kept on the record for reference. Criteria are built and checked in the cohort builder."
            autosize
            minRows={4}
            maxRows={14}
            maxLength={5000}
            mb="md"
            {...field('eligibilityText')}
          />
          <SimpleGrid cols={3}>
            <TextInput
              label="Consent form version"
              maxLength={30}
              value={consent.version}
              onChange={event => setConsent({ ...consent, version: event.currentTarget.value })}
            />
            <TextInput
              label="Approved languages"
              description="Separate with commas"
              inputWrapperOrder={['label', 'input', 'description']}
              value={consent.languages}
              onChange={event => setConsent({ ...consent, languages: event.currentTarget.value })}
            />
            <FileInput
              label={
                studyId
                  ? 'Upload a new consent form version (optional)'
                  : 'Approved participant information and consent form'
              }
              placeholder="Choose a PDF or a picture"
              accept={PAPERS}
              clearable
              value={file}
              onChange={setFile}
            />
          </SimpleGrid>
        </PageCard>
      ),
    },
    {
      id: 'recruitment',
      label: 'Recruitment settings',
      content: (
        <PageCard title="5. Recruitment settings">
          <Stack gap="md">
            <Checkbox
              label="Rerun the cohort every night"
              description="New matches go to the Identified column of the recruitment board."
              {...tick('nightlyRerun')}
            />
            <Checkbox
              label="Show trial alerts to treating clinicians"
              description="Only for patients who agreed to research contact. Never in Emergency or triage."
              {...tick('alertsEnabled')}
            />
            {values.alertsEnabled && (
              <TextInput
                label="Departments that see the alert"
                description="Separate with commas. Leave empty for all departments."
                placeholder="Diabetes clinic, General OPD"
                ml={30}
                {...field('alertDepartments')}
              />
            )}
            <Checkbox
              label="Include in network feasibility"
              description="Other Velto sites see counts for this protocol, never identities."
              {...tick('includeInNetwork')}
            />
          </Stack>
        </PageCard>
      ),
    },
  ];
  // The two save buttons write the same data and differ in where they lead. For a new trial the
  // main one opens the cohort builder and "Save as draft" the trial's page; for a stored trial
  // both lead to its page.
  return (
    <>
      <ActionErrors of={[draft, upload]} />
      <div className="rs-wizard">
        <Steps
          free
          steps={steps}
          busy={busy}
          submit={studyId ? 'Save and close' : 'Create trial and build criteria'}
          onSubmit={() => save(studyId ? 'trial' : 'cohort')}
          foot={
            <Group gap="xs">
              <Button
                variant="subtle"
                disabled={draft.busy}
                onClick={() =>
                  draft.leave(() => (studyId ? onNavigate('trial', { studyId }) : onNavigate('trials')))
                }
              >
                Cancel
              </Button>
              <Button variant="default" disabled={busy} onClick={() => save('trial')}>
                {studyId ? 'Save changes' : 'Save as draft'}
              </Button>
            </Group>
          }
        />
      </div>
    </>
  );
}
