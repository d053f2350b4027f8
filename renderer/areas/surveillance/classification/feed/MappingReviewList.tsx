import { useMemo } from 'react';
import { readAllPages } from '#core/kit/allPages';
import { Tag } from '#ui/badges/Tag';
import { LoadFailed } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { nameOfCode } from '../../audit/events/eventLogRules';
import { surveillanceApiClient } from '../../services/surveillanceApiClient';
import { normalizeSyndromeMapping, type SyndromeMapping } from '../../services/syndromeMapping';
import { type SurveillanceNames, useSurveillanceNames } from '../../shared/useSurveillanceNames';
import { ConfidenceBadge } from './eventBadges';

const columnsWith = (names: SurveillanceNames): Column<SyndromeMapping>[] => [
  { id: 'code', title: 'ICD-10 CODE', value: ({ code }) => code, cell: ({ code }) => <code>{code}</code> },
  { id: 'syndrome', title: 'SYNDROME', value: ({ syndrome }) => syndrome || '—' },
  {
    id: 'programme',
    title: '→ PROGRAMME',
    cell: ({ programCode }) => <b>{nameOfCode(programCode, names) || '—'}</b>,
  },
  {
    id: 'indicator',
    title: '→ INDICATOR',
    value: ({ indicatorCode }) => nameOfCode(indicatorCode, { codes: names.indicators }) || '—',
  },
  { id: 'confidence', title: 'CONFIDENCE', cell: ({ confidence }) => <ConfidenceBadge value={confidence} /> },
  {
    id: 'notifiable',
    title: 'MOH NOTIFIABLE',
    cell: ({ mohNotifiable }) => (mohNotifiable ? <Tag color="critical">Notifiable</Tag> : '—'),
  },
];

/** Mappings of which somebody still has to decide. */
export function MappingReviewList() {
  const names = useSurveillanceNames();
  const columns = useMemo(() => columnsWith(names), [names]);
  const list = useLoaded({
    changes: ['surveillance-syndrome-mappings'],
    load: async signal => {
      const read = async (page: number, limit: number) => {
        const query = { status: 'under_review', page, limit };
        return normalizeSyndromeMapping.page(
          await surveillanceApiClient.listSyndromeMappings(query, { signal }),
        );
      };
      return (await readAllPages<SyndromeMapping>(read, { keys: ['rows'] })).rows;
    },
  });
  if (!list.data)
    return list.error ? (
      <LoadFailed
        error={list.error}
        what="The mappings under review could not be loaded."
        onRetry={list.reload}
        busy={list.refreshing}
      />
    ) : null;
  if (list.data.length === 0 || !names.isThere) return null;
  return (
    <PageCard flush>
      <DataTable label="Mappings under review" rows={list.data} columns={columns} />
    </PageCard>
  );
}
