/*
 * Shows the audit entries of one trial and offers the same log as a download. The checkbox state
 * feeds both paths: a change gives the loader a new `view`, and the next download carries the same
 * filter. Errors of the download appear above the list, apart from errors of loading it.
 */
import { Checkbox, Group } from '@mantine/core';
import { useState } from 'react';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { SaveFileButton } from '#ui/files/SaveFileButton';
import { PageCard } from '#ui/page/PageCard';
import { ResearchAuditList } from '../audit/ResearchAuditList';
import { downloadResearchExport } from '../saveResearchFile';
import { RESEARCH_CHANGES, researchService } from '../services/researchService';
import type { TrialTabProps } from './TrialDetail';

export function TrialAuditTab({ study }: TrialTabProps) {
  const [flaggedOnly, setFlaggedOnly] = useState(false);
  // Spread into both requests. With the box unticked the object is empty, so the key is left out
  // altogether instead of being sent as false.
  const onlyFlagged = flaggedOnly ? { flaggedOnly } : {};
  const audit = useLoaded({
    choice: [study._id],
    view: [flaggedOnly],
    changes: RESEARCH_CHANGES,
    // The list asks for at most 200 entries, while the download below passes no limit. A long log
    // can therefore hold more in the file than on the screen.
    load: signal => researchService.studyAudit(study._id, { limit: 200, ...onlyFlagged }, signal),
  });
  const save = useAction(
    async () =>
      downloadResearchExport(await researchService.downloadAudit({ studyId: study._id, ...onlyFlagged })),
    { done: false },
  );
  return (
    <div className="rs-column">
      <Group justify="space-between">
        <Checkbox
          label="Flagged access only"
          checked={flaggedOnly}
          onChange={event => setFlaggedOnly(event.currentTarget.checked)}
        />
        <SaveFileButton of={save}>Download for ethics</SaveFileButton>
      </Group>
      <ActionError of={save} />
      <PageCard flush>
        <Loaded from={audit} failed="The audit log could not be loaded.">
          {items => <ResearchAuditList items={items} />}
        </Loaded>
      </PageCard>
    </div>
  );
}
