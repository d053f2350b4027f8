import { Alert, Button, Title } from '@mantine/core';
import { IconAlertTriangle, IconCircleCheck } from '@tabler/icons-react';
import { counted } from '#core/display/counts';
import { raise } from '#core/events/windowEvents';
import { Tag } from '#ui/badges/Tag';
import { Below } from '#ui/data/Below';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { StatTiles } from '#ui/page/StatTiles';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { surveillanceApiClient } from '../../services/surveillanceApiClient';
import { maySurveillance } from '../../services/surveillanceRights';
import { normalizeSyndromeMapping, type SyndromeMapping } from '../../services/syndromeMapping';
import { tileValue } from '../../shared/counts';
import { mappingStats } from '../mappingRules';
import { MappingReviewList } from './MappingReviewList';
import '../classification.css';

const columns: Column<SyndromeMapping>[] = [
  { id: 'code', title: 'ICD-10 CODE', value: ({ code }) => code, cell: ({ code }) => <code>{code}</code> },
  {
    id: 'description',
    title: 'DESCRIPTION',
    cell: ({ description, syndrome, caseDefinition }) => (
      <span className="scl-chain">
        <span>{description || syndrome || '—'}</span>
        {caseDefinition && (
          <small className="ui-cut" title={caseDefinition}>
            {caseDefinition}
          </small>
        )}
      </span>
    ),
  },
  { id: 'status', title: 'STATUS', cell: () => <Tag color="neutral">Unmapped</Tag> },
  { id: 'updated', title: 'LAST UPDATED', value: ({ updated }) => updated || '—' },
  {
    id: 'action',
    title: 'ACTION',
    cell: ({ code, description }) =>
      maySurveillance('define') && (
        <Button
          size="compact-sm"
          variant="default"
          aria-label={`Create Mapping for ${code}`}
          onClick={() => raise('velto:open-syndromic-mapping', { icd10Code: code, description })}
        >
          Create Mapping
        </Button>
      ),
  },
];

/** The codes that no programme counts: events with them are refused. */
export function UnmappedCodesPanel() {
  const changes = ['surveillance-syndrome-mappings'];
  const codes = useLoaded({
    changes,
    load: async signal =>
      normalizeSyndromeMapping.list(
        await surveillanceApiClient.listSyndromeMappings({ status: 'unmapped', limit: 100 }, { signal }),
      ),
  });
  const stats = useLoaded({
    changes,
    load: async signal => mappingStats(await surveillanceApiClient.getSyndromeMappingStats({}, { signal })),
  });
  const { total, active, pending = 0, unmapped = codes.data?.length } = stats.data ?? {};
  return (
    <>
      {unmapped ? (
        <Alert color="warning" icon={<IconAlertTriangle size={18} />} mb="md">
          <b>{counted(unmapped, 'ICD-10 code')}</b> have no syndrome mapping. Events submitted with these
          codes are rejected at ingestion.
        </Alert>
      ) : null}
      <Below of={[codes, stats]}>
        <StatTiles
          tiles={[
            { label: 'Total ICD-10 Codes', value: tileValue(stats, total) },
            { label: 'Active Syndromes', value: tileValue(stats, active), color: 'good' },
            {
              label: 'Pending Review',
              value: tileValue(stats, stats.data?.pending),
              color: pending ? 'warning' : undefined,
            },
            {
              label: 'Unmapped',
              // Where the figures failed, the list alone tells how many codes it holds.
              value: unmapped === undefined ? tileValue(stats, undefined) : unmapped.toLocaleString(),
              color: unmapped ? 'critical' : undefined,
            },
          ]}
        />
        <PageCard flush>
          <Loaded from={codes} failed="The unmapped codes could not be loaded.">
            {rows => (
              <DataTable
                label="Unmapped codes"
                rows={rows}
                columns={columns}
                people
                empty={
                  <span className="scl-clear">
                    <IconCircleCheck size={22} aria-hidden />
                    All ICD-10 codes are mapped. No ingestion failures.
                  </span>
                }
              />
            )}
          </Loaded>
        </PageCard>
      </Below>
      {pending > 0 && (
        <section className="scl-unmatched">
          <Title order={3} mb="sm">
            Pending Review
          </Title>
          <MappingReviewList />
        </section>
      )}
    </>
  );
}
