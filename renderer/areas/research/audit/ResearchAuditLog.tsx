/*
 * Lets the user narrow the research audit log, page through it and download it. The filters and
 * the page number are the state that drives loading: a change in either asks the service again,
 * and the rows go to the list below the toolbar. The download is built from the same filters
 * through the same conversion, but without paging, so it isn't limited to the page on screen.
 */
import { Checkbox, Select } from '@mantine/core';
import { useState } from 'react';
import { endOfDay, parseDay } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { SaveFileButton } from '#ui/files/SaveFileButton';
import { DaysBetween } from '#ui/inputs/DaysBetween';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { Toolbar } from '#ui/page/Toolbar';
import { ShortPager } from '#ui/table/ShortPager';
import { downloadResearchExport } from '../saveResearchFile';
import { RESEARCH_CHANGES, researchService } from '../services/researchService';
import { useTrialChoice } from '../useTrialChoice';
import { AUDIT_EVENTS } from '../vocabulary';
import { ResearchAuditList } from './ResearchAuditList';

/**
 * Goes to the service as the page size and to the pager as its size; the two must agree or the
 * page numbers no longer fit the rows.
 */
const LIMIT = 50;
/**
 * An empty string means that the filter is not set. The keys are also the type of every change
 * passed to set, so a new filter starts here.
 */
const NO_FILTERS = { studyId: '', event: '', from: '', to: '', flaggedOnly: false };

/** The filters as the server takes them: whole days of this computer's time zone. */
const auditQuery = ({ from, to, flaggedOnly, ...filters }: typeof NO_FILTERS) => ({
  ...filters,
  from: parseDay(from)?.toISOString(),
  to: endOfDay(to)?.toISOString(),
  flaggedOnly: flaggedOnly || undefined,
});

export function ResearchAuditLog() {
  const [filters, setFilters] = useState(NO_FILTERS);
  const [page, setPage] = useState(1);
  const trials = useTrialChoice(undefined, ({ protocolNumber }) => protocolNumber);
  // Merges the change and returns to page 1: someone on page 7 who narrows the log to 20 entries
  // would otherwise ask for a page that doesn't exist.
  const set = (changes: Partial<typeof NO_FILTERS>) => {
    setFilters(before => ({ ...before, ...changes }));
    setPage(1);
  };
  const audit = useLoaded({
    view: [filters, page],
    changes: RESEARCH_CHANGES,
    load: signal => researchService.audit({ ...auditQuery(filters), page, limit: LIMIT }, signal),
  });
  // Runs on the filters as they stand when the button is pressed, first fetching the export and
  // then saving it as a file.
  const save = useAction(
    async () => downloadResearchExport(await researchService.downloadAudit(auditQuery(filters))),
    { done: false },
  );
  // The selects need null for no choice while the filters hold an empty string, so values are
  // converted both ways. If the answer has no total, the number of loaded rows stands in for it.
  return (
    <>
      <PageHeader title="Audit log" detail="Every research event across trials. Read only for every role.">
        <SaveFileButton of={save}>Download for inspection</SaveFileButton>
      </PageHeader>
      <ActionError of={save} />
      <PageCard flush>
        <Toolbar>
          <Select
            aria-label="Trial"
            placeholder="All trials"
            data={trials.options}
            clearable
            w={170}
            value={filters.studyId || null}
            onChange={studyId => set({ studyId: studyId ?? '' })}
          />
          <Select
            aria-label="Event"
            placeholder="All events"
            data={AUDIT_EVENTS.options}
            clearable
            searchable
            w={240}
            value={filters.event || null}
            onChange={event => set({ event: event ?? '' })}
          />
          <DaysBetween from={filters.from} to={filters.to} onChange={set} />
          <Checkbox
            label="Flagged only"
            checked={filters.flaggedOnly}
            onChange={event => set({ flaggedOnly: event.currentTarget.checked })}
          />
        </Toolbar>
        <Loaded from={audit} failed="The audit log could not be loaded.">
          {({ rows, total = rows.length }) => (
            <>
              <ResearchAuditList items={rows} />
              <ShortPager label="Audit log" page={page} size={LIMIT} total={total} onPage={setPage} />
            </>
          )}
        </Loaded>
      </PageCard>
    </>
  );
}
