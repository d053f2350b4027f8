/*
 * Leads through the making of a code set in four steps: facts, codes, search words and crosswalk.
 * The set does not exist until the facts form is saved; its record then unlocks the other steps,
 * which all work on its id. NewCodeSet holds that record, the current step and the kinds imported
 * so far, and passes them down. The crosswalk step needs imported codes before it can run. Closing
 * hands the id back to the caller once there is one, so a half-finished draft can be opened again.
 */
import { Button, Select, Textarea, TextInput } from '@mantine/core';
import { IconArrowLeft } from '@tabler/icons-react';
import { useState } from 'react';
import { apiErrorMessage } from '#core/kit/errors';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { mayLeave } from '#ui/dialogs/unsaved';
import { useDraft } from '#ui/dialogs/useDraft';
import { PageCard } from '#ui/page/PageCard';
import { Steps } from '#ui/page/Steps';
import { type CodeSetCoverage, type CodeSetRecord, codeSetsService } from '../services/codeSetsService';
import type { AdminScope } from '../services/platformAdmins';
import { CountrySelect } from '../shared/CountrySelect';
import type { CountryRecord } from '../vocabulary';
import { Coverage } from './CodeSetDetails';
import { logCodeSets } from './codeSetLog';
import { codeSetKeyOf, describeCodeSet, NEW_CODE_SET, newCodeSetOf, newCodeSetProblem } from './codeSetRules';
import { governsCountry } from './editingRights';
import { ImportPanel } from './ImportPanel';

interface NewCodeSetProps {
  scope: AdminScope;
  countries: readonly CountryRecord[];
  /** With the new list, where there is one by then. */
  onClose: (id?: string) => void;
}

/**
 * The values go into the form's codeSystem field as they stand; only the labels are for reading.
 */
const SYSTEMS = [
  { value: 'ICD10', label: 'Built on ICD-10' },
  { value: 'ICD11', label: 'Built on ICD-11' },
  { value: 'OWN', label: 'Codes of its own' },
];

/**
 * Labels of the steps that wait for the set. Until it exists they serve as step ids too, while the
 * working steps have the ids 'codes', 'words' and 'crosswalk'. Keep the labels equal to those of
 * the working steps, or the step names change once the set is created.
 */
const LATER = ['Codes', 'Search words', 'Crosswalk'];

/** A new list, or a new version of one: its facts, then its codes and words from sheets, then what leads to them. */
export function NewCodeSet({ scope, countries, onClose }: NewCodeSetProps) {
  // Undefined until the server has created the set. From then on the facts step shows a summary
  // instead of the form, so the same form cannot be sent a second time.
  const [set, setSet] = useState<CodeSetRecord>();
  const [at, setAt] = useState('facts');
  // Holds import kinds, not step ids: the step 'words' counts as done when 'index' is in here. It
  // starts empty on each mount, so it knows just the imports made in this sitting.
  const [imported, setImported] = useState<ReadonlySet<string>>(new Set());
  // Builds a new Set from the latest one, because React skips an update that hands back the same
  // object, and two imports ending close together must both be kept.
  const isImported = (kind: string) => setImported(before => new Set([...before, kind]));
  // Moves on without looking at the imports, so the codes or search words can be passed over and
  // fetched later.
  const next = (step: string, label: string) => (
    <div className="crl-cs-tools">
      <Button variant="default" onClick={() => setAt(step)}>
        {label}
      </Button>
    </div>
  );
  // Rebuilt on each render from the set and the imports. Without a set the last three steps hold
  // just a hint; with one they become two import panels and the crosswalk. The panels have
  // different keys, so one never takes over the state of the other.
  const steps = [
    {
      id: 'facts',
      label: 'Code set',
      done: set !== undefined,
      content: set ? (
        <div className="crl-cs-stack">
          <p>
            <b>{set.name}</b> is created as a draft: {describeCodeSet(set)}.
          </p>
          {next('codes', 'Continue to codes')}
        </div>
      ) : (
        <NewCodeSetFacts
          scope={scope}
          countries={countries}
          onCreated={created => {
            // The set comes before the step, since the id 'codes' exists among the steps only when
            // there is a set.
            setSet(created);
            setAt('codes');
          }}
        />
      ),
    },
    ...(!set
      ? LATER.map(label => ({
          id: label,
          label,
          content: <p className="crl-cs-note">The code set is created first, under “Code set”.</p>,
        }))
      : [
          {
            id: 'codes',
            label: 'Codes',
            done: imported.has('codes'),
            content: (
              <div className="crl-cs-stack">
                <ImportPanel key="codes" set={set} kind="codes" onDone={() => isImported('codes')} />
                {next('words', 'Continue to search words')}
              </div>
            ),
          },
          {
            id: 'words',
            label: 'Search words',
            done: imported.has('index'),
            content: (
              <div className="crl-cs-stack">
                <ImportPanel key="index" set={set} kind="index" onDone={() => isImported('index')} />
                {next('crosswalk', 'Continue to the crosswalk')}
              </div>
            ),
          },
          {
            id: 'crosswalk',
            label: 'Crosswalk',
            content: (
              <NewCrosswalk set={set} hasCodes={imported.has('codes')} onClose={() => onClose(set._id)} />
            ),
          },
        ]),
  ];
  return (
    <PageCard
      title={set ? `${set.name} v ${set.version}` : 'New code set'}
      tools={
        <Button
          variant="subtle"
          size="compact-sm"
          leftSection={<IconArrowLeft size={14} />}
          onClick={async () => {
            // Before creation the id is undefined, which tells the caller that there is nothing to
            // open.
            if (await mayLeave()) onClose(set?._id);
          }}
        >
          {set ? 'Finish later' : 'Back to the code sets'}
        </Button>
      }
    >
      <div className="crl-cs-steps">
        <Steps steps={steps} at={at} onAt={setAt} />
      </div>
    </PageCard>
  );
}

interface NewCodeSetFactsProps extends Pick<NewCodeSetProps, 'scope' | 'countries'> {
  onCreated: (set: CodeSetRecord) => void;
}

/**
 * Form for the facts of a set. Saving checks them, turns them into the record to send, creates it,
 * and hands the parent a record that has an id, which the later steps depend on.
 */
function NewCodeSetFacts({ scope, countries, onCreated }: NewCodeSetFactsProps) {
  const draft = useDraft({
    first: NEW_CODE_SET,
    save: async form => {
      // Throwing here ends the save before any request goes out, and the problem becomes the error
      // of the draft.
      const problem = newCodeSetProblem(form);
      if (problem) throw new Error(problem);
      const sent = newCodeSetOf(form);
      const created = await codeSetsService.createSet(sent);
      // An answer with an id is used directly. Where it has no name, the sent one fills in,
      // because the title and the summary show it.
      if (created._id) return { ...created, name: created.name || sent.name };
      // It is created, though the answer does not name it.
      const all = await codeSetsService.listSets();
      // Key and version together identify the set, as versions of one list share the key. The
      // comparison uses the sent values, not the typed ones, since the key may have been rewritten
      // on the way.
      const found = all.find(each => each.key === sent.key && each.version === sent.version);
      if (!found) throw new Error('The code set was created, but could not be opened. Look at the list.');
      return found;
    },
    failed: 'Could not create the code set.',
    done: false,
    onDone: created => {
      // Logged after the save has succeeded, so a refused form or a failed request leaves no entry
      // for a created set.
      logCodeSets('CODE_SET_CREATED', 'CodeSet', created._id);
      onCreated(created);
    },
  });
  const { field, values } = draft;
  // The global choice is offered just to those whose own scope is global; for others the list has
  // the national entry alone. The country selector is likewise narrowed to countries they govern,
  // and it shows only while the scope is national.
  const scopes = [
    { value: 'national', label: 'National: one country' },
    ...(scope.global ? [{ value: 'global', label: 'Global: every country' }] : []),
  ];
  return (
    <form className="crl-cs-stack" onSubmit={draft.submit} noValidate>
      <ActionError of={draft} />
      <div className="crl-cs-fields">
        <TextInput label="Name" withAsterisk {...field('name')} />
        <TextInput
          label="Key"
          withAsterisk
          inputWrapperOrder={['label', 'input', 'description', 'error']}
          description={
            values.key.trim()
              ? `Stored as ${codeSetKeyOf(values.key)}`
              : 'All versions of a list have the same key'
          }
          {...field('key')}
        />
        <TextInput label="Version" withAsterisk {...field('version')} />
        <Select label="Scope" data={scopes} allowDeselect={false} {...field('scope')} />
        {values.scope === 'national' && (
          <CountrySelect
            label="Country"
            value={values.countryCode}
            onChange={countryCode => draft.change({ countryCode })}
            countries={countries.filter(({ code }) => governsCountry(scope, code))}
          />
        )}
        <Select label="Code system" data={SYSTEMS} allowDeselect={false} {...field('codeSystem')} />
      </div>
      <Textarea label="Description" autosize minRows={2} {...field('description')} />
      <div className="crl-cs-tools">
        <Button type="submit" loading={draft.busy}>
          Create code set
        </Button>
      </div>
    </form>
  );
}

interface NewCrosswalkProps {
  set: CodeSetRecord;
  hasCodes: boolean;
  onClose: () => void;
}

/**
 * Last step: has the server make the crosswalk, then shows how far it reaches and offers the way
 * to its review. The button stays disabled until codes were imported in this sitting.
 */
function NewCrosswalk({ set, hasCodes, onClose }: NewCrosswalkProps) {
  const [state, setState] = useState<'idle' | 'done'>('idle');
  const [message, setMessage] = useState('');
  const [coverage, setCoverage] = useState<CodeSetCoverage>();
  const generate = useAction(
    async () => {
      setMessage('');
      await codeSetsService.generateCrosswalks(set._id);
      // Set before the coverage is asked for, so a slow or failed coverage request does not hide
      // that the crosswalk was made. Such a failure becomes undefined and merely leaves the
      // figures out.
      setState('done');
      logCodeSets('CODE_SET_CROSSWALKS_GENERATED', 'CodeSet', set._id);
      // Made is made, also where nobody can say how far it reaches.
      setCoverage(await codeSetsService.coverage(set._id).catch(() => undefined));
    },
    {
      done: false,
      onFailed: error => {
        // A failed repeat also goes back to idle: "Review it" disappears and the button reads
        // "Make the crosswalk" again.
        setState('idle');
        setMessage(
          apiErrorMessage(
            error,
            'Crosswalk generation failed. The backend endpoint may not be available yet.',
          ),
        );
      },
    },
  );
  return (
    <div className="crl-cs-stack">
      <p>
        The crosswalk leads each diagnosis of the Velto diagnosis list to a code of {set.name}. What is not
        certain waits for review.
      </p>
      {!hasCodes && (
        <p className="crl-cs-wrong">
          No codes were imported here yet. Without them nothing can lead anywhere.
        </p>
      )}
      {message && (
        <p role="alert" className="crl-cs-wrong">
          {message}
        </p>
      )}
      {state === 'done' && <p role="status">The crosswalk is made.</p>}
      {coverage && <Coverage of={coverage} />}
      <div className="crl-cs-tools">
        <Button
          variant={state === 'done' ? 'default' : 'filled'}
          loading={generate.busy}
          disabled={!hasCodes}
          onClick={() => generate.run()}
        >
          {state === 'done' ? 'Make it again' : 'Make the crosswalk'}
        </Button>
        {state === 'done' && <Button onClick={onClose}>Review it</Button>}
      </div>
    </div>
  );
}
