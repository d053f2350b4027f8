/*
 * Keeps the mappings of diagnosis codes in a paged table and, below it, the diagnoses that have no
 * code yet. Tab and category decide what the server is asked for, and a row opens the view, which
 * leads on to the edit form or, for an unmapped code, to the form for a new one. The dialogs hold
 * no server calls for writing; creating, updating and deleting happen here. After each of them
 * refresh loads the tiles and the list again, while resolved diagnoses are hidden by their ids
 * without reading that list anew.
 */
import { Button, Checkbox, Select, Table } from '@mantine/core';
import { useMemo, useState } from 'react';
import { readAllPages } from '#core/kit/allPages';
import type { Fields } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { tellOutcome } from '#ui/data/tellDone';
import { useLoaded } from '#ui/data/useLoaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { StatTiles } from '#ui/page/StatTiles';
import { ViewTabs } from '#ui/page/ViewTabs';
import { CellLines } from '#ui/table/CellLines';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { nameOfCode } from '../audit/events/eventLogRules';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { maySurveillance } from '../services/surveillanceRights';
import {
  normalizeSyndromeMapping,
  type SyndromeMapping,
  unmatchedDiagnosisOf,
} from '../services/syndromeMapping';
import { tileValue } from '../shared/counts';
import { usePaged } from '../shared/usePaged';
import { type SurveillanceNames, useSurveillanceNames } from '../shared/useSurveillanceNames';
import { MappingListPager } from './MappingListPager';
import {
  categoryColor,
  confidenceTone,
  createMappingBody,
  editMappingBody,
  type MappingTab,
  mappingStats,
  SYNDROME_CATEGORY_FILTERS,
  SYNDROME_MAPPING_TABS,
  SYNDROME_STAT_CARDS,
  SYNDROME_TAB_ROW_STATUS,
  toMappingStatusParam,
} from './mappingRules';
import { NewSyndromeMappingForm } from './NewSyndromeMappingForm';
import { SyndromeMappingEditForm } from './SyndromeMappingEditForm';
import { SyndromeMappingView } from './SyndromeMappingView';
import { UnmatchedDiagnosisRow } from './UnmatchedDiagnosisRow';
import './classification.css';

/**
 * Used for the request, the pager and the skeleton alike; with a different size in the pager its
 * number of pages would be wrong.
 */
const SIZE = 25;
/**
 * Turns the tones of confidenceTone into the colours that Tag takes.
 */
const TONES = { good: 'good', warn: 'warning', bad: 'critical' };

/**
 * The columns depend on the loaded names, because the programme column shows names in place of
 * codes.
 */
const ordered = ({ codes, indicators }: SurveillanceNames): Column<SyndromeMapping>[] => [
  {
    id: 'code',
    title: 'ICD Code',
    value: mapping => mapping.code,
    cell: mapping => (
      <>
        <code>{mapping.code}</code> <SyncPendingBadge item={mapping} showText={false} />
      </>
    ),
  },
  { id: 'description', title: 'Description', value: mapping => mapping.description || '—', whole: true },
  {
    id: 'category',
    title: 'Syndrome',
    cell: ({ syndromeTag }) => (
      <Tag dot color={categoryColor(syndromeTag)}>
        {syndromeTag || 'Unmapped'}
      </Tag>
    ),
  },
  {
    id: 'programme',
    title: 'Programme',
    value: mapping => mapping.programCode,
    // The second line is left out where both names are equal: a programme and an indicator both
    // called Malaria show it once.
    cell: ({ programCode, indicatorCode }) => {
      const programme = nameOfCode(programCode, { codes });
      const indicator = nameOfCode(indicatorCode, { codes: indicators });
      return (
        <CellLines>
          <span>{programme || '—'}</span>
          {indicator !== programme && <small>{indicator}</small>}
        </CellLines>
      );
    },
  },
  {
    id: 'confidence',
    title: 'Confidence',
    cell: ({ confidence }) => <Tag color={TONES[confidenceTone(confidence)]}>{confidence}%</Tag>,
  },
  {
    id: 'notifiable',
    title: 'MoH',
    cell: ({ mohNotifiable }) => (mohNotifiable ? <Tag color="critical">Notifiable</Tag> : '—'),
  },
  { id: 'updated', title: 'Updated', value: mapping => mapping.updated || '—' },
];

// The server pages: an order of one page alone would mislead.
const columnsWith = (names: SurveillanceNames) =>
  ordered(names).map(column => ({ ...column, sortable: false }));

/** Which diagnosis code counts for which programme, and the diagnoses that no code fits. */
export function SyndromicClassificationPage({
  newCode = '',
  description = '',
}: {
  newCode?: string;
  /** Of that code. */
  description?: string;
}) {
  const prompt = usePrompt();
  const mayDefine = maySurveillance('define');
  const names = useSurveillanceNames();
  // Built anew only when the names change, not on each render of the page.
  const columns = useMemo(() => columnsWith(names), [names]);
  const [tab, setTab] = useState<MappingTab>('active');
  const [category, setCategory] = useState('All');
  const [viewed, setViewed] = useState<SyndromeMapping>();
  const [edited, setEdited] = useState<SyndromeMapping>();
  // Undefined means that the form is closed; an object opens it, even with an empty code. A
  // newCode given to the page opens it at once, but only on the first render.
  const [adding, setAdding] = useState<{ code: string; description?: string } | undefined>(
    newCode ? { code: newCode, description } : undefined,
  );
  const [createError, setCreateError] = useState('');
  // The mapping created last, with the time of its creation, which is compared with the time the
  // list was loaded.
  const [added, setAdded] = useState<{ row: SyndromeMapping; at: number }>();

  const changes = ['surveillance-syndrome-mappings'];
  const stats = useLoaded({
    changes,
    load: async signal => mappingStats(await surveillanceApiClient.getSyndromeMappingStats({}, { signal })),
  });
  const list = usePaged({
    view: [tab, category],
    changes,
    // Category All is not sent at all, so the server does not filter by it.
    ask: (page, signal) =>
      surveillanceApiClient.listSyndromeMappings(
        {
          status: toMappingStatusParam(tab),
          ...(category !== 'All' && { syndromeCategory: category }),
          page,
          limit: SIZE,
        },
        { signal },
      ),
    read: normalizeSyndromeMapping.page,
  });
  const { rows: loadedRows = [] } = list.loaded.data ?? {};
  // Added at 1000 to a list loaded at 900, the row is put first; once the list is loaded at 1100
  // it is left to the server's order. It must also have the status of the open tab, and a code
  // that is already in the list is not shown twice.
  const rows = useMemo(() => {
    // A new mapping stands on top until the list is loaded anew.
    const isFresh = added && added.at > list.loaded.loadedAt;
    const fits = added?.row.status === SYNDROME_TAB_ROW_STATUS[tab];
    const isThere = loadedRows.some(({ code }) => code === added?.row.code);
    return isFresh && fits && !isThere ? [added.row, ...loadedRows] : loadedRows;
  }, [added, loadedRows, list.loaded.loadedAt, tab]);
  // Both loads start together and nobody waits for them, so a dialog can close before the new
  // numbers are there.
  const refresh = () => void Promise.all([stats.reload(), list.loaded.reload()]);

  const [withResolved, setWithResolved] = useState(false);
  const unmatched = useLoaded({
    view: [withResolved],
    // Reads all pages, since this table has no pager. Unless resolved ones are wanted too, the
    // request asks for those not reviewed.
    load: async signal => {
      const { rows: all } = await readAllPages<Fields>((page, limit) =>
        surveillanceApiClient.listUnmatchedDiagnoses(
          { page, limit, ...(!withResolved && { isReviewed: false }) },
          { signal },
        ),
      );
      return all.map(unmatchedDiagnosisOf);
    },
  });
  // Ids resolved since the page was opened. They hide a row at once, although the loaded data
  // still calls it open.
  const [resolved, setResolved] = useState<ReadonlySet<string>>(new Set());
  // The id of the one row that is open. A closing row clears it only if it is still that row, so
  // it cannot close another opened meanwhile.
  const [resolving, setResolving] = useState<string>();
  // A row that the server calls reviewed stays even if its id is in the set; otherwise one
  // resolved here would be missing after ticking the box for resolved ones.
  const open = unmatched.data?.filter(({ _id, isReviewed }) => isReviewed || !resolved.has(_id)) ?? [];

  // Catches its own failures and puts them into createError, as the form relies on a promise that
  // does not reject.
  const createMappingFromForm = async (mapping: SyndromeMapping) => {
    // Takes away the message of an earlier try before the new one runs.
    setCreateError('');
    try {
      await tellOutcome(async () => {
        const answer = await surveillanceApiClient.createSyndromeMapping(createMappingBody(mapping));
        const saved = normalizeSyndromeMapping.written(answer);
        // Where the answer holds no code, the mapping as entered is shown in its place.
        setAdded({ row: saved.code ? saved : mapping, at: Date.now() });
        return `${mapping.code} mapped`;
      });
      // Reached only after success: a failure leaves the form open with everything that was typed.
      setAdding(undefined);
      refresh();
    } catch (error) {
      setCreateError(apiErrorMessage(error, 'Failed to create mapping'));
    }
  };
  // Gives false where the person went back and true once the mapping is gone. A failure is not
  // caught here, so it reaches the edit form, which shows it.
  const remove = async (mapping: SyndromeMapping) => {
    const { code, description, programCode } = mapping;
    // The description is set between commas only if there is one: A00 with Cholera reads "A00,
    // Cholera, counts for", and without it "A00 counts for".
    const agreed = await prompt.confirm({
      title: `Delete the mapping of ${code}?`,
      message: `${code}${description && `, ${description},`} counts for ${nameOfCode(programCode, names) || 'no programme'} now. Without a mapping, events with this code are refused and counted nowhere.`,
      confirmLabel: 'Delete',
      danger: true,
    });
    if (!agreed) return false;
    await tellOutcome(async () => {
      await surveillanceApiClient.deleteSyndromeMapping(mapping._id);
      return `The mapping of ${code} is deleted`;
    });
    // Closes the edit form after the deletion has gone through, as its mapping no longer exists.
    setEdited(undefined);
    refresh();
    return true;
  };

  // The pager gets no total until the names are there, in step with the table, which waits for
  // them too. The count above the unmatched diagnoses leaves out reviewed ones, even while they
  // are shown.
  return (
    <>
      <PageHeader title="Syndromic Classification" detail="Which diagnosis code counts for which programme">
        {mayDefine && <Button onClick={() => setAdding({ code: '' })}>New Mapping</Button>}
      </PageHeader>
      <StatTiles
        tiles={SYNDROME_STAT_CARDS.map(({ key, label, color }) => ({
          label,
          color: stats.data?.[key] ? color : undefined,
          value: tileValue(stats, stats.data?.[key]),
        }))}
      />
      <PageCard
        flush
        title={<ViewTabs label="Mappings" value={tab} onChange={setTab} options={SYNDROME_MAPPING_TABS} />}
        tools={
          <Select
            aria-label="Syndrome category"
            w={180}
            allowDeselect={false}
            data={SYNDROME_CATEGORY_FILTERS}
            value={category}
            onChange={value => setCategory(value ?? 'All')}
          />
        }
      >
        <Loaded
          from={list.loaded}
          failed="The mappings could not be loaded."
          named={names.isThere}
          // A whole page of them: what stands below begins where it will stay.
          skeleton={<SkeletonRows rows={SIZE} />}
        >
          {() => (
            <DataTable
              label="Mappings"
              rows={rows}
              columns={columns}
              onOpen={setViewed}
              filtered={category !== 'All'}
              onClearFilters={() => setCategory('All')}
              empty={tab === 'unmapped' ? 'Every code has a mapping' : 'No mappings here'}
            />
          )}
        </Loaded>
        <MappingListPager
          total={names.isThere ? list.loaded.data?.total : undefined}
          size={SIZE}
          page={list.page}
          shown={rows.length}
          onPage={list.setPage}
        />
      </PageCard>
      <div className="scl-unmatched">
        <PageCard
          flush
          title="Unmatched diagnoses"
          count={unmatched.data ? open.filter(({ isReviewed }) => !isReviewed).length : undefined}
          tools={
            <Checkbox
              label="Resolved ones too"
              checked={withResolved}
              onChange={event => setWithResolved(event.currentTarget.checked)}
            />
          }
        >
          <Loaded
            from={unmatched}
            failed="The unmatched diagnoses could not be loaded."
            named={names.isThere}
            isEmpty={() => open.length === 0}
            empty="Every diagnosis has its code"
          >
            {() => (
              <Table verticalSpacing="xs" className="scl-table">
                <Table.Thead>
                  <Table.Tr>
                    {['Diagnosis', 'Seen', 'First seen', 'Last seen', 'Facility', 'ICD-10 code'].map(
                      title => (
                        <Table.Th key={title}>{title}</Table.Th>
                      ),
                    )}
                  </Table.Tr>
                </Table.Thead>
                <Table.Tbody>
                  {open.map(diagnosis => (
                    <UnmatchedDiagnosisRow
                      key={diagnosis._id}
                      diagnosis={diagnosis}
                      names={names}
                      isOpen={resolving === diagnosis._id}
                      onOpen={setResolving}
                      onClose={id => setResolving(now => (now === id ? undefined : now))}
                      onResolved={id => {
                        // Copied into a new Set, because React would not draw again for the same
                        // one with an id added.
                        setResolved(before => new Set(before).add(id));
                        // Brings the tiles and the mappings up to date; the unmatched list relies
                        // on the set above.
                        refresh();
                      }}
                    />
                  ))}
                </Table.Tbody>
              </Table>
            )}
          </Loaded>
        </PageCard>
      </div>
      <SyndromeMappingView
        names={names}
        mapping={viewed}
        onClose={() => setViewed(undefined)}
        onEdit={mapping => {
          // The view closes first, so that two dialogs do not stand on top of each other.
          setViewed(undefined);
          // An unmapped code goes to the form for new mappings, with its code and description
          // filled in, rather than to the edit form.
          if (mapping.status === 'unmapped')
            setAdding({ code: mapping.code, description: mapping.description });
          else setEdited(mapping);
        }}
      />
      <SyndromeMappingEditForm
        mapping={edited}
        onClose={() => setEdited(undefined)}
        onSave={async mapping => {
          // The body is made from the edited mapping and the one that was opened, which stays in
          // edited until the form closes.
          const body = edited && editMappingBody(mapping, edited);
          // Awaited before the refresh, so that the list is read after the change. A failure skips
          // the refresh and goes back to the draft that called.
          await surveillanceApiClient.updateSyndromeMapping(mapping._id, body);
          refresh();
        }}
        onDelete={remove}
      />
      <NewSyndromeMappingForm
        isOpen={adding !== undefined}
        first={adding}
        error={createError}
        onCreate={createMappingFromForm}
        onClose={() => {
          setAdding(undefined);
          // Cleared as well, or the next opening would begin with the error of this one.
          setCreateError('');
        }}
      />
    </>
  );
}
