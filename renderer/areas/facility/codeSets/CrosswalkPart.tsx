/*
 * Lets a reviewer go through the mappings that lead from diagnoses to the codes of one set, and
 * approve or reject them. The tab decides which status is read from the server, page by page and
 * narrowed by the search. A decision reloads the rows, the counts on the tabs and the coverage. A
 * last tab lists diagnoses without a code; these come from the coverage and are searched and paged
 * without the server.
 */
import { Button } from '@mantine/core';
import { useDebouncedValue } from '@mantine/hooks';
import { IconArrowRight, IconCheck, IconX } from '@tabler/icons-react';
import { useState } from 'react';
import { holdsTyped } from '#core/kit/searchText';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useJustChanged } from '#ui/data/useJustChanged';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { EmptyState } from '#ui/feedback/EmptyState';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { ShortPager } from '#ui/table/ShortPager';
import { TablePages } from '#ui/table/TablePages';
import { usePageOf } from '#ui/table/usePageOf';
import {
  type CodeSetCoverage,
  type CodeSetRecord,
  type CrosswalkRecord,
  codeSetsService,
} from '../services/codeSetsService';
import { CROSSWALK_MATCH_LABELS, CROSSWALK_ORIGIN_LABELS, CROSSWALK_REVIEW_LABELS } from '../vocabulary';
import { CodeTable } from './CodeTable';
import { CODES_PER_PAGE } from './codeSetRules';

/**
 * The order here is the order of the tabs, and the counts are asked for in the same order.
 */
const STATES = ['pending_review', 'approved', 'rejected'] as const;
/** Diagnoses that nothing leads anywhere; they are no mappings, but what is missing. */
const NONE = 'none';

interface CrosswalkPartProps {
  set: CodeSetRecord;
  mayEdit: boolean;
  /**
   * Loaded by the parent and reloaded here after each decision. It gives the heading of the first
   * column and the diagnoses without a code.
   */
  coverage: LoadedState<CodeSetCoverage>;
}

/** Each pair side by side, so that a wrong one is seen; what is decided leaves the list. */
export function CrosswalkPart({ set, mayEdit, coverage }: CrosswalkPartProps) {
  // Either one of STATES or NONE. Pairs still pending offer both buttons, approved ones only
  // Reject and rejected ones only Approve, so a decision can be turned round later.
  const [state, setState] = useState<string>('pending_review');
  const [typed, setTyped] = useState('');
  // Trimmed and delayed for the server. The list of diagnoses without a code takes the typed text
  // itself, as it needs no request.
  const [search] = useDebouncedValue(typed.trim(), 200, { leading: true });
  const [page, setPage] = useState(1);
  const prompt = usePrompt();
  // Binds the set and the status, so that the counts and the rows cannot ask about different sets.
  const read = (reviewStatus: string, more: object, signal: AbortSignal) =>
    codeSetsService.listCrosswalks({ codeSetId: set._id, reviewStatus, ...more }, signal);
  // The counts pass no search, so they tell the whole of each status even while the table is
  // narrowed.
  const counts = useLoaded({
    load: async signal => {
      // Only the totals are wanted, so each status is asked for a single row. The requests run
      // together, and one failure fails all the counts.
      const pages = await Promise.all(STATES.map(each => read(each, { page: 1, limit: 1 }, signal)));
      // Puts the totals back to their states by position: totals of 12, 40 and 3 become
      // pending_review 12, approved 40 and rejected 3.
      return Object.fromEntries(STATES.map((each, at) => [each, pages[at]?.total]));
    },
    changes: ['codeSets'],
  });
  // The tab of diagnoses without a code has no status that the server could be asked for, so
  // nothing is loaded there.
  const rows = useLoaded({
    when: state !== NONE,
    view: [state, search, page],
    load: signal => read(state, { search: search || undefined, page, limit: CODES_PER_PAGE }, signal),
    changes: ['codeSets'],
  });
  const review = useAction(
    async (mapping: CrosswalkRecord, reviewStatus: string, notes?: string) => {
      // The whole mapping goes along with the decision, with the id of this set laid over its own.
      // Approving passes no notes, while rejecting passes what was entered.
      await codeSetsService.reviewCrosswalk(mapping._id, reviewStatus, notes, {
        ...mapping,
        codeSetId: set._id,
      });
    },
    { reload: [rows, counts, coverage], done: false },
  );
  // What is decided leaves the list, and the next pair comes to stand under the pointer.
  const justChanged = useJustChanged(rows.data?.rows.map(({ _id }) => _id).join() ?? '');
  // Asks for a note before rejecting, beginning with the one already stored.
  const reject = async (mapping: CrosswalkRecord) => {
    const note = await prompt.ask({
      title: `Reject ${mapping.fromCode} → ${mapping.toCode}?`,
      message: `${mapping.fromDisplay} then has no code in ${set.name}, unless another mapping leads to one.`,
      label: 'Note',
      value: mapping.notes,
      required: false,
      confirmLabel: 'Reject',
    });
    // Undefined means the question was dismissed, and nothing happens. An empty note is an answer
    // and does reject, so a plain test for truth would be wrong here.
    if (note !== undefined) await review.run(mapping, 'rejected', note);
  };
  // Goes back to the first page, since another status may have fewer pages. The search text is
  // kept from tab to tab.
  const show = (next: string) => {
    setState(next);
    setPage(1);
  };
  // Empty until the coverage is loaded, and the tab for these diagnoses appears only when there is
  // at least one.
  const without = coverage.data?.withoutCode ?? [];

  return (
    <>
      <Toolbar
        right={
          <SearchBox
            value={typed}
            placeholder="Code or words"
            width={200}
            onChange={text => {
              setTyped(text);
              // The page belongs to the former search, whose result may have been longer.
              setPage(1);
            }}
          />
        }
      >
        <ViewTabs
          label="Review"
          value={state}
          onChange={show}
          options={[
            ...STATES.map(value => ({
              value,
              label: CROSSWALK_REVIEW_LABELS.label(value),
              count: counts.data?.[value],
            })),
            ...(without.length > 0 ? [{ value: NONE, label: 'No code yet', count: without.length }] : []),
          ]}
        />
      </Toolbar>
      <ActionError of={review} />
      {state === NONE ? (
        <WithoutCode of={without} typed={typed} />
      ) : (
        <Loaded from={rows} failed="The crosswalk could not be loaded.">
          {({ rows: pairs, total }) => (
            <>
              {pairs.length === 0 ? (
                <EmptyState
                  size="small"
                  title={search ? 'Nothing matches the search' : 'No mappings in this state'}
                />
              ) : (
                <table className="crl-cs-pairs" aria-label="Crosswalk">
                  <thead>
                    <tr>
                      <th>{coverage.data?.from || 'From'}</th>
                      <th aria-label="becomes" />
                      <th>{set.name}</th>
                      <th>How</th>
                      <th aria-label="Review" />
                    </tr>
                  </thead>
                  <tbody>
                    {pairs.map(pair => (
                      <tr key={pair._id}>
                        <td>
                          <b>{pair.fromCode}</b> {pair.fromDisplay}
                        </td>
                        <td>
                          <IconArrowRight size={16} aria-hidden />
                        </td>
                        <td>
                          <b>{pair.toCode}</b> {pair.toDisplay}
                        </td>
                        <td>
                          <CROSSWALK_MATCH_LABELS.Badge of={pair.matchKind} />
                          <small>{CROSSWALK_ORIGIN_LABELS.label(pair.origin)}</small>
                          {pair.notes && <small>“{pair.notes}”</small>}
                          {pair.reviewedByName && <small>{pair.reviewedByName}</small>}
                        </td>
                        <td>
                          {mayEdit && (
                            <div className="crl-cs-tools">
                              {pair.reviewStatus !== 'approved' && (
                                <Button
                                  variant="default"
                                  size="xs"
                                  leftSection={<IconCheck size={14} />}
                                  aria-label={`Approve ${pair.fromCode}`}
                                  disabled={review.busy}
                                  aria-disabled={justChanged || undefined}
                                  onClick={() => !justChanged && review.run(pair, 'approved')}
                                >
                                  Approve
                                </Button>
                              )}
                              {pair.reviewStatus !== 'rejected' && (
                                <Button
                                  variant="default"
                                  size="xs"
                                  leftSection={<IconX size={14} />}
                                  aria-label={`Reject ${pair.fromCode}`}
                                  disabled={review.busy}
                                  aria-disabled={justChanged || undefined}
                                  onClick={() => !justChanged && reject(pair)}
                                >
                                  Reject
                                </Button>
                              )}
                            </div>
                          )}
                        </td>
                      </tr>
                    ))}
                  </tbody>
                </table>
              )}
              <TablePages page={page} size={CODES_PER_PAGE} total={total ?? pairs.length} onPage={setPage} />
            </>
          )}
        </Loaded>
      )}
    </>
  );
}

/**
 * Works on the full list it is given: it filters first and pages afterwards, so the pager counts
 * only what matches.
 */
function WithoutCode({ of, typed }: { of: CodeSetCoverage['withoutCode']; typed: string }) {
  // Code and description are joined into one text, so either of them can be searched for.
  const found = of.filter(({ code, display }) => holdsTyped(`${code} ${display}`, typed));
  // Takes the rows of the current page out and hands the rest to the pager as it is.
  const { shown, ...pages } = usePageOf(found, CODES_PER_PAGE);
  return (
    <>
      <CodeTable label="Diagnoses without a code" rows={shown} />
      <ShortPager {...pages} label="Diagnoses without a code" />
    </>
  );
}
