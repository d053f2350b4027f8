/*
 * Shows whether a patient may be contacted about research and which trials consider them. The
 * panel loads the server's summary and, separately, an answer still waiting on this device; both
 * listen to the same changes and are reloaded together. The preference card switches between plain
 * text and a form, and the form sends the new answer along with the status that stood there when
 * it was opened.
 */
import { Anchor, Button, Group, Text } from '@mantine/core';
import { useState } from 'react';
import { waitingWrites } from '#core/http/waitingWrites';
import { asText } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { isForbidden } from '#core/kit/errors';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { useDraft } from '#ui/dialogs/useDraft';
import { PageCard } from '#ui/page/PageCard';
import { CellLines } from '#ui/table/CellLines';
import { dayColumn, twoLines } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { TAKES_PART } from '../pipeline/candidateRules';
import type { PatientResearch, ResearchContact } from '../services/researchRecords';
import { researchService } from '../services/researchService';
import { type ContactAnswer, ResearchContactCard } from '../shared/ResearchContactCard';
import { CONTACT_CHANNELS, CONTACT_STATUSES, RESEARCH_STAGES } from '../vocabulary';

type OwnTrial = PatientResearch['trials'][number];

/**
 * A withdrawal outweighs the stage: a trial whose stage is in TAKES_PART still doesn't count once
 * it is withdrawn. The note about leaving a trial depends on this.
 */
const takesPart = ({ stage, withdrawn }: OwnTrial) => !withdrawn && TAKES_PART.includes(stage);

const columns: Column<OwnTrial>[] = [
  {
    id: 'trial',
    title: 'Trial',
    value: trial => trial.protocolNumber,
    cell: twoLines(
      trial => <b>{trial.protocolNumber}</b>,
      trial => trial.title,
    ),
  },
  {
    id: 'stage',
    title: 'Stage',
    value: trial => RESEARCH_STAGES.label(trial.stage),
    cell: trial => (
      <CellLines>
        <span>
          {trial.withdrawn ? (
            <Tag color="neutral">Withdrawn</Tag>
          ) : (
            <RESEARCH_STAGES.Badge of={trial.stage} />
          )}
        </span>
        {trial.referredByClinician && <small>Referred from the trial alert</small>}
      </CellLines>
    ),
  },
  dayColumn('since', 'Since', trial => trial.stageChangedAt, { missing: '–', width: 130 }),
];

/**
 * Shared by both loads below, so a saved preference refreshes the server's answer and the waiting
 * one alike. The second name is also the collection that waiting writes are searched for.
 */
const CHANGES = ['research', 'research-contact-preferences'];

/** What research has to do with a patient: whether they may be asked, and the trials that consider them. */
export function PatientResearchPanel({ patientId }: { patientId: string }) {
  // Depends on the patient, so another patientId asks for another summary.
  const summary = useLoaded({
    choice: [patientId],
    changes: CHANGES,
    load: signal => researchService.patientSummary(patientId, signal),
  });
  // Saved on this device and not sent yet: read by itself, as the server can't be asked just then.
  const unsent = useLoaded({
    choice: [patientId],
    changes: CHANGES,
    every: 0,
    // Reads the queue of this device instead of calling the research service, which is why it can
    // still answer when the summary can't.
    load: async () => {
      // The last waiting write that wasn't refused wins. With "yes" and then "no" in the queue,
      // the result is "no"; if that "no" was refused, it is "yes". A patient without waiting
      // writes gives undefined.
      const { byRecord } = await waitingWrites();
      const waits = byRecord
        .get(patientId)
        ?.findLast(({ collection, refused }) => collection === 'research-contact-preferences' && !refused);
      return asText(waits?.fields.status);
    },
  });
  // Both must be read again after a save: online the summary changes, offline the waiting answer
  // does. Reloading one alone could leave an outdated line on the card.
  const reload = async () => {
    await Promise.all([summary.reload(), unsent.reload()]);
  };
  // Applies when there is nothing to show yet. If a summary was already loaded, a later refusal is
  // left to Loaded.
  if (isForbidden(summary.error) && !summary.data)
    return <Text p="md">You do not have access to research information.</Text>;
  return (
    <Loaded from={summary} failed="Could not load research information.">
      {({ contactPreference, trials }) => (
        <div className="rs-column">
          <Preference
            key={patientId}
            patientId={patientId}
            preference={contactPreference}
            waits={unsent.data}
            reload={reload}
          />
          <PageCard title="Trials" flush>
            <DataTable
              label="Trials"
              rows={trials}
              rowKey={trial => trial.candidateId || trial._id}
              columns={columns}
              people
              empty="Not in any trial at this facility."
            />
            {trials.some(takesPart) && (
              <Text size="sm" c="dimmed" p="md">
                Whoever wants to leave a trial tells its study team, who record the withdrawal. The answer
                about research contact is about other studies only.
              </Text>
            )}
          </PageCard>
        </div>
      )}
    </Loaded>
  );
}

interface PreferenceProps {
  patientId: string;
  preference: ResearchContact;
  /** The answer that only waits on this computer. */
  waits?: string;
  reload: () => Promise<void>;
}

function Preference({ patientId, preference, waits, reload }: PreferenceProps) {
  // The form is mounted when this turns true and unmounted when it turns false, so each opening
  // starts from the preference of that moment.
  const [isChanging, setIsChanging] = useState(false);
  const { status, channel, language, recordedAt } = preference;
  // A status that the vocabulary doesn't know is treated as not asked, both in the text and as the
  // starting value of the form. This also makes the cast below hold for what the form receives.
  const known = CONTACT_STATUSES.has(status) ? status : 'not_asked';
  return (
    <PageCard
      title="Research contact"
      tools={
        !isChanging && (
          <Anchor component="button" size="sm" onClick={() => setIsChanging(true)}>
            Change preference
          </Anchor>
        )
      }
    >
      {isChanging ? (
        <ChangePreference
          patientId={patientId}
          first={{ status: known as ContactAnswer['status'], channel, language }}
          reload={reload}
          onClose={() => setIsChanging(false)}
        />
      ) : (
        <Text size="sm">
          {CONTACT_STATUSES.label(known)}
          {known === 'yes' && channel && `, by ${CONTACT_CHANNELS.label(channel)}`}
          {language && ` (${language})`}
          {recordedAt && (
            <Text component="span" display="block" size="xs" c="dimmed">
              Recorded {formatDay(recordedAt)}
            </Text>
          )}
          {waits && (
            <Text component="span" display="block" size="xs" c="yellow.9">
              Changed to "{CONTACT_STATUSES.label(waits)}" on this computer, sent once there is a connection.
            </Text>
          )}
        </Text>
      )}
    </PageCard>
  );
}

interface ChangeProps {
  patientId: string;
  first: ContactAnswer;
  reload: () => Promise<void>;
  onClose: () => void;
}

/**
 * Edits the preference as a draft. The status is remembered at opening, since the panel may load a
 * newer one while the form is open.
 */
function ChangePreference({ patientId, first, reload, onClose }: ChangeProps) {
  // What stood there as this person began; the panel behind goes on following its server.
  const [known] = useState(first.status);
  const draft = useDraft({
    first,
    // Sends the remembered status as the last argument, not the one the panel shows by now. The
    // language is trimmed here rather than while typing, so spaces between words can still be
    // entered.
    save: ({ status, channel, language }) =>
      researchService.setContactPreference(
        patientId,
        { status, channel, language: language.trim(), source: 'chart' },
        known,
      ),
    reload: { reload },
    done: 'Research contact saved',
    failed: 'Could not save.',
    onDone: onClose,
  });
  // Cancel is disabled during a save and goes through the draft's own leave step, which is handed
  // the closing as its callback.
  return (
    <form onSubmit={draft.submit}>
      <ActionError of={draft} />
      <ResearchContactCard value={draft.values} onChange={draft.change} />
      <Group mt="md">
        <Button type="submit" loading={draft.busy}>
          Save
        </Button>
        <Button variant="default" disabled={draft.busy} onClick={() => draft.leave(onClose)}>
          Cancel
        </Button>
      </Group>
    </form>
  );
}
