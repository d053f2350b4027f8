/*
 * Shows the saved criteria versions of one trial, with the settings for reruns and alerts above
 * them and the protocol's own eligibility text below. Everything comes from `study`; the tab loads
 * nothing itself and calls `reload` after an approval. A draft in a trial that is not closed gets
 * either the approve button or a line saying whose approval it waits for. Changing criteria
 * happens elsewhere: the button leads to the cohort builder with this trial's id.
 */
import { Button, Group, Text } from '@mantine/core';
import { formatDateTime } from '#core/kit/dates';
import { vocabulary } from '#ui/badges/vocabulary';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import type { Criterion } from '../services/cohortCriteria';
import { type CriteriaVersion, isInvestigatorOf } from '../services/researchRecords';
import { researchService } from '../services/researchService';
import { useResearch } from '../shared/researchProfile';
import type { TrialTabProps } from './TrialDetail';

/**
 * A status outside these three is drawn as `superseded`, so an unknown version never looks like a
 * draft or like the one in force.
 */
const VERSION_STATES = vocabulary({
  approved: ['Approved'],
  draft: ['Draft'],
  superseded: ['Superseded'],
});

export function TrialCriteriaTab({ study, reload, onNavigate }: TrialTabProps) {
  const { me, can } = useResearch();
  const prompt = usePrompt();
  // Both are required: the general right to approve, and being an investigator of this very trial.
  // An investigator of another trial sees the waiting line instead of the button.
  const mayApprove = can('approveCriteria') && isInvestigatorOf(me, study._id);
  // The question is part of the action, so the action lasts from the click until the user has
  // answered and the server has replied. All versions share it, hence the approve buttons of
  // several drafts show as loading together. `reload` is wrapped in an object because the option
  // expects something with a `reload` method, as a loader has.
  const approve = useAction(
    async ({ _id, version }: CriteriaVersion) => {
      // Approval changes which version finds candidates, so the user is asked first and told about
      // the version it replaces.
      const isSure = await prompt.confirm({
        title: `Approve criteria version ${version}?`,
        message: `From then on ${study.protocolNumber} finds its candidates by this version, every night and in clinicians' alerts. The former one is superseded.`,
        confirmLabel: `Approve version ${version}`,
        cancelLabel: 'Not yet',
      });
      // "Not yet" ends the action without a request and without an error.
      if (isSure) await researchService.approveCriteria(study._id, _id);
    },
    { done: false, reload: { reload } },
  );
  const { alertsEnabled, alertDepartments, nightlyRerun, criteriaVersions } = study;
  // An empty list means no restriction, not that nobody is alerted. Two departments A and B give
  // "on (A, B)", an empty list gives "on (all departments)". The text is used just while alerts
  // are enabled.
  const seenBy = alertDepartments.length > 0 ? ` (${alertDepartments.join(', ')})` : ' (all departments)';
  return (
    <div className="rs-column">
      <Group>
        {can('editCriteria') && study.status !== 'closed' && (
          <Button variant="default" size="sm" onClick={() => onNavigate('cohort', { studyId: study._id })}>
            Edit in cohort builder
          </Button>
        )}
        <Text size="sm" c="dimmed">
          Nightly rerun {nightlyRerun ? 'on' : 'off'} · Trial alerts {alertsEnabled ? `on${seenBy}` : 'off'}
        </Text>
      </Group>
      <ActionError of={approve} />
      {criteriaVersions.length === 0 && <EmptyState size="small" title="No criteria saved yet." />}
      {criteriaVersions.map(version => (
        <PageCard
          key={version._id}
          title={
            <>
              Version {version.version}{' '}
              <VERSION_STATES.Badge of={VERSION_STATES.has(version.status) ? version.status : 'superseded'} />
            </>
          }
          tools={
            version.status === 'draft' &&
            study.status !== 'closed' &&
            (mayApprove ? (
              <Button size="sm" loading={approve.busy} onClick={() => approve.run(version)}>
                Approve version {version.version}
              </Button>
            ) : (
              <Text size="sm" c="dimmed">
                Waiting for the principal investigator on this trial to approve.
              </Text>
            ))
          }
        >
          <Text size="sm" c="dimmed" mb="sm">
            Saved {formatDateTime(version.createdAt)}
            {version.createdByName && ` by ${version.createdByName}`}
            {version.status === 'approved' &&
              ` · approved ${formatDateTime(version.approvedAt)} by ${version.approvedByName || 'PI'}`}
          </Text>
          <div className="rs-halves">
            <Criteria
              title={`Include (${version.definition.inclusionLogic})`}
              criteria={version.definition.inclusion}
            />
            <Criteria title="Exclude (any)" criteria={version.definition.exclusion} />
          </div>
          {version.changeNote && (
            <Text size="sm" mt="sm">
              Note: {version.changeNote}
            </Text>
          )}
        </PageCard>
      ))}
      {study.eligibilityText && (
        <PageCard title="Eligibility text from the protocol">
          <Text size="sm" style={{ whiteSpace: 'pre-wrap' }}>
            {study.eligibilityText}
          </Text>
        </PageCard>
      )}
    </div>
  );
}

/**
 * Draws one side of a version, the inclusion or the exclusion criteria. An empty side says "None",
 * so a reader can tell that it was left empty. A criterion without a label falls back to its type.
 * Being a const below its user is fine, because the tab refers to it when rendering, after the
 * module has loaded.
 */
const Criteria = ({ title, criteria }: { title: string; criteria: readonly Criterion[] }) => (
  <section>
    <h4 className="rs-label">{title}</h4>
    {criteria.length === 0 ? (
      <Text size="sm">None</Text>
    ) : (
      <ul className="rs-list">
        {criteria.map(({ id, label, type }) => (
          <li key={id}>{label ?? type}</li>
        ))}
      </ul>
    )}
  </section>
);
