/*
 * Shows one version of a code list with its coverage, its tabs and the actions on it.
 * codeSetCapabilities works out from the set and the right to edit what is offered, and also
 * whether coverage is loaded and the crosswalk tab exists. Coverage and counts are loaded here and
 * handed to the tabs, so that a change made in a tab can refresh them. The set itself belongs to
 * the caller and is refreshed through `reload`. Activating, retiring and rebuilding ask for
 * confirmation before they call the service.
 */
import { ActionIcon, Button, Menu, Textarea, TextInput } from '@mantine/core';
import { IconDots, IconRefresh } from '@tabler/icons-react';
import { useState } from 'react';
import { counted } from '#core/display/counts';
import { Tag } from '#ui/badges/Tag';
import { ActionErrors } from '#ui/data/ActionError';
import { Below } from '#ui/data/Below';
import { LoadFailed } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { saveFile } from '#ui/files/saveFile';
import { PageCard } from '#ui/page/PageCard';
import { Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { type CodeSetCoverage, type CodeSetRecord, codeSetsService } from '../services/codeSetsService';
import { CODE_SET_STATUS_LABELS } from '../vocabulary';
import { CodesPart, SearchWordsPart } from './CodesPart';
import { CrosswalkPart } from './CrosswalkPart';
import { codeSetCapabilities, counterpartOf, coverageParts } from './codeSetRules';
import { VersionsPart } from './VersionsPart';

interface CodeSetDetailsProps {
  set: CodeSetRecord;
  /**
   * The other sets, among which counterpartOf looks for another version and which the versions tab
   * receives.
   */
  all: readonly CodeSetRecord[];
  mayEdit: boolean;
  /**
   * Refreshes the caller's sets. Needed after activating, retiring or editing, since the set shown
   * here comes from there.
   */
  reload: Pick<LoadedState<unknown>, 'reload'>;
}

/** What becomes of the diagnoses that nobody has led to a code yet, before a list counts for anybody. */
function openMappings({ pending, unmapped, from }: CodeSetCoverage): string {
  // Mappings that wait for review and diagnoses without a code are both open. With 2 pending and 0
  // unmapped the warning still appears, and it is gone only when both are 0.
  if (pending + unmapped === 0) return `Every diagnosis of ${from} has an approved code.`;
  const waiting = `${counted(pending, 'mapping waits', 'mappings wait')} for review`;
  const none = `${counted(unmapped, 'diagnosis has', 'diagnoses have')} no code yet`;
  return `${waiting} and ${none}: facilities that report by this list would count these diagnoses nowhere, and an outbreak among them would be missed.`;
}

const nameOf = ({ name, version }: CodeSetRecord) => `${name} v ${version}`;

/** One version of a list: how much of the diagnoses it reaches, its codes, and what leads to them. */
export function CodeSetDetails({ set, all, mayEdit, reload }: CodeSetDetailsProps) {
  const [part, setPart] = useState('codes');
  // The dialog is mounted only while this is true, so each opening starts a new draft from the set
  // of that moment.
  const [isEdited, setEdited] = useState(false);
  const prompt = usePrompt();
  // One answer for the buttons, the loading of coverage and the tabs, so that they can't disagree
  // about what this set allows.
  const can = codeSetCapabilities(set, mayEdit);
  // Not loaded for a set that shows no coverage; the bar and the error message then stay away too.
  const coverage = useLoaded({
    when: can.showsCoverage,
    load: signal => codeSetsService.coverage(set._id, undefined, signal),
    changes: ['codeSets'],
  });
  // Only the totals are wanted for the tabs, so one row per request is enough. Both requests share
  // the signal and count as one load: if either fails, neither total is set.
  const counts = useLoaded({
    load: async signal => {
      const [codes, words] = await Promise.all([
        codeSetsService.listEntries(set._id, { page: 1, limit: 1 }, signal),
        codeSetsService.listIndexTerms(set._id, { page: 1, limit: 1 }, signal),
      ]);
      return { codes: codes.total, words: words.total };
    },
    changes: ['codeSets'],
  });

  // Reads the coverage anew, asks with those figures, and activates only after a yes. The dialog
  // is marked as dangerous when something is still open, for example 1 pending and 0 unmapped. A
  // set without coverage skips the reading and says that nothing leads to it.
  const activate = useAction(
    async () => {
      // Of a moment ago: colleagues review at the same time.
      const now = can.showsCoverage ? await codeSetsService.coverage(set._id) : undefined;
      // Where another version exists, the dialog adds that activating moves no facility to the new
      // one.
      const other = counterpartOf(set, all);
      const agreed = await prompt.confirm({
        title: `Activate ${nameOf(set)}?`,
        message: (
          <>
            <p>{now ? openMappings(now) : 'Nothing leads from other lists to this one.'}</p>
            {other && (
              <p>
                Facilities with version {other.version} keep it until they are moved, under “Versions”. The
                codes of an active list are changed by a new version only.
              </p>
            )}
          </>
        ),
        confirmLabel: 'Activate',
        danger: now !== undefined && now.pending + now.unmapped > 0,
      });
      if (agreed) await codeSetsService.activateSet(set._id);
      // The returned text becomes the message through `done`. It is empty after a refusal, so no
      // success is announced for something that did not happen.
      return agreed ? `${nameOf(set)} is active` : '';
    },
    { reload, done: text => text },
  );
  // Follows the same pattern as activating, without reading anything first. The question has to
  // say that this is final, as a retired list can't be chosen again.
  const retire = useAction(
    async () => {
      const agreed = await prompt.confirm({
        title: `Retire ${nameOf(set)}?`,
        message: 'Nobody can choose it any more, and it stays retired. Records keep its codes.',
        confirmLabel: 'Retire',
        danger: true,
      });
      if (agreed) await codeSetsService.retireSet(set._id);
      return agreed ? `${nameOf(set)} is retired` : '';
    },
    { reload, done: text => text },
  );
  // Refreshes the coverage and not the caller's sets: new mappings wait for review, which moves
  // the pending and unmapped figures while the set's own fields are not what is shown to change.
  const rebuild = useAction(
    async () => {
      const agreed = await prompt.confirm({
        title: 'Rebuild the crosswalk?',
        message: `Automatic mappings of ${nameOf(set)} are worked out again from the codes of now. Those that are new wait for review.`,
        confirmLabel: 'Rebuild',
      });
      if (agreed) await codeSetsService.rebuildCrosswalks(set._id);
      return agreed ? 'The crosswalk is rebuilt' : '';
    },
    { reload: coverage, done: text => text },
  );
  // Runs without a question. It can add codes, so the counts on the tabs are loaded again.
  const sync = useAction(() => codeSetsService.syncCatalogue(), {
    reload: counts,
    done: 'The list has the diagnoses of the catalogue',
  });
  // One action for the three FHIR exports: the caller passes the loader and the kind, and the kind
  // serves only in the file name. A set with key `k` and version 2 saved as ValueSet gives
  // `k-2-ValueSet.json`. No message follows, as `done` is false.
  const fhir = useAction(
    async (kind: string, load: (id: string) => Promise<unknown>) => {
      const content = JSON.stringify(await load(set._id), null, 2);
      await saveFile({ name: `${set.key}-${set.version}-${kind}.json`, content });
    },
    { done: false },
  );

  // The values must match those tested below, where the chosen part is drawn. Counts are undefined
  // until they have loaded, and the crosswalk is listed only for sets that show coverage.
  const parts = [
    { value: 'codes', label: 'Codes', count: counts.data?.codes },
    { value: 'words', label: 'Search words', count: counts.data?.words },
    ...(can.showsCoverage ? [{ value: 'crosswalk', label: 'Crosswalk' }] : []),
    { value: 'versions', label: 'Versions' },
  ];
  // Failures of the five actions are gathered above the content. A failed load of coverage is
  // reported only while there are no earlier figures, so a failed refresh leaves the old bar in
  // place.
  return (
    <PageCard
      flush
      title={
        <>
          {set.name} <Tag>v {set.version}</Tag> <CODE_SET_STATUS_LABELS.Badge of={set.status} />
        </>
      }
      tools={
        <div className="crl-cs-tools">
          {can.canRebuild && (
            <Button
              variant="default"
              size="xs"
              leftSection={<IconRefresh size={14} />}
              loading={rebuild.busy}
              onClick={() => rebuild.run()}
            >
              Rebuild crosswalk
            </Button>
          )}
          {can.canActivate && (
            <Button variant="default" size="xs" loading={activate.busy} onClick={() => activate.run()}>
              Activate…
            </Button>
          )}
          <Menu position="bottom-end">
            <Menu.Target>
              <ActionIcon variant="default" size={30} aria-label={`More for ${nameOf(set)}`}>
                <IconDots size={16} />
              </ActionIcon>
            </Menu.Target>
            <Menu.Dropdown>
              {mayEdit && !set.isSystemManaged && (
                <Menu.Item onClick={() => setEdited(true)}>Name and description…</Menu.Item>
              )}
              {mayEdit && set.isHub && (
                <Menu.Item onClick={() => sync.run()}>Take in new diagnoses of the catalogue</Menu.Item>
              )}
              <Menu.Item onClick={() => fhir.run('CodeSystem', codeSetsService.fhirCodeSystem)}>
                Save as FHIR CodeSystem
              </Menu.Item>
              <Menu.Item onClick={() => fhir.run('ValueSet', codeSetsService.fhirValueSet)}>
                Save as FHIR ValueSet
              </Menu.Item>
              {can.showsCoverage && (
                <Menu.Item onClick={() => fhir.run('ConceptMap', id => codeSetsService.fhirConceptMap(id))}>
                  Save as FHIR ConceptMap
                </Menu.Item>
              )}
              {can.canRetire && (
                <Menu.Item color="red" onClick={() => retire.run()}>
                  Retire…
                </Menu.Item>
              )}
            </Menu.Dropdown>
          </Menu>
        </div>
      }
    >
      <ActionErrors of={[rebuild, activate, retire, sync, fhir]} />
      {set.description && <p className="crl-cs-note crl-cs-padded">{set.description}</p>}
      {coverage.data && <Coverage of={coverage.data} />}
      {Boolean(coverage.error) && !coverage.data && (
        <LoadFailed
          what="How far this list reaches could not be loaded."
          error={coverage.error}
          onRetry={coverage.reload}
        />
      )}
      <Below of={[coverage]}>
        <Toolbar>
          <ViewTabs label="Part" value={part} onChange={setPart} options={parts} />
        </Toolbar>
        {part === 'codes' && <CodesPart set={set} can={can} reload={counts} />}
        {part === 'words' && <SearchWordsPart set={set} can={can} reload={counts} />}
        {part === 'crosswalk' && <CrosswalkPart set={set} mayEdit={mayEdit} coverage={coverage} />}
        {part === 'versions' && <VersionsPart set={set} all={all} mayEdit={mayEdit} reload={coverage} />}
      </Below>
      {isEdited && <EditCodeSet set={set} reload={reload} onClose={() => setEdited(false)} />}
    </PageCard>
  );
}

/**
 * Draws approved and pending mappings as shares of one bar and says the same in a sentence. The
 * bar is hidden from screen readers, which get the figures from the sentence.
 */
export function Coverage({ of }: { of: CodeSetCoverage }) {
  const { mapped, between, unmapped } = coverageParts(of);
  // With 30 of 40 approved the width is 75%. A total of 0 gives 0% instead of a division by zero,
  // and what is neither approved nor pending stays as the empty rest of the bar.
  const width = (part: number) => ({ width: `${of.total ? (part / of.total) * 100 : 0}%` });
  return (
    <div className="crl-cs-coverage">
      <div aria-hidden="true">
        <i data-state="approved" style={width(of.approved)} />
        <i data-state="pending" style={width(of.pending)} />
      </div>
      <p>
        <b>{mapped}</b>
        {between}
        <b>{unmapped}</b>.
      </p>
    </div>
  );
}

interface EditCodeSetProps extends Pick<CodeSetDetailsProps, 'set' | 'reload'> {
  onClose: () => void;
}

/**
 * Edits the two descriptive fields of a set through a draft. The dialog closes through `onClose`,
 * both when it is given up and when the draft is done.
 */
function EditCodeSet({ set, reload, onClose }: EditCodeSetProps) {
  // Cuts a set down to the editable fields. The first values and the later reading both pass
  // through it, so they have the same shape and can be compared.
  const formOf = ({ name, description }: CodeSetRecord) => ({ name, description });
  const draft = useDraft({
    first: formOf(set),
    // A name of nothing but spaces is refused too. The description may stay empty.
    check: ({ name }) => (name.trim() ? {} : { name: 'A list needs a name.' }),
    save: form => codeSetsService.updateSet(set._id, form),
    meanwhile: {
      // Asks the server for the set as it is now, since a colleague may have changed it while the
      // dialog was open. The parts below give those fields their names.
      read: async () => formOf(await codeSetsService.getSet(set._id)),
      parts: [
        { label: 'Name', fields: ['name'] },
        { label: 'Description', fields: ['description'] },
      ],
    },
    done: 'Code set saved',
    reload,
    onDone: onClose,
  });
  return (
    <FormDialog title="Name and description" sub={nameOf(set)} draft={draft} submit="Save" onClose={onClose}>
      <TextInput label="Name" withAsterisk mb="md" {...draft.field('name')} />
      <Textarea label="Description" autosize minRows={2} mb="md" {...draft.field('description')} />
    </FormDialog>
  );
}
