import { Select, Text } from '@mantine/core';
import { useState } from 'react';
import { timeNow } from '#core/kit/dates';
import { useBannerLoad } from '#ui/data/banners';
import { Loaded } from '#ui/data/Loaded';
import { DateInput } from '#ui/inputs/DateInput';
import { PageCard } from '#ui/page/PageCard';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { type PlatformReferralKpis, platformKpisOf, type ReferralKpiRow } from '../services/platformKpis';
import { formatReferralHours, formatReferralRate } from '../services/referralFigures';
import { referralReportsService } from '../services/referralReportsService';
import '../referrals.css';

const rate = (
  id: 'closedLoopRate' | 'counterReferralRate' | 'acceptanceRate' | 'bypassRate',
  title: string,
): Column<ReferralKpiRow> => ({
  id,
  title,
  align: 'right',
  value: row => row[id],
  cell: row => formatReferralRate(row[id]),
});

const figureColumns: Column<ReferralKpiRow>[] = [
  { id: 'sent', title: 'Sent', value: row => row.sent },
  rate('closedLoopRate', 'Closed loop'),
  rate('counterReferralRate', 'Counter-referral back'),
  rate('acceptanceRate', 'Accepted'),
  rate('bypassRate', 'Level bypass'),
  {
    id: 'triage',
    title: 'Emergency triage (median)',
    align: 'right',
    value: row => row.emergencyTriageMedianHours,
    cell: row => formatReferralHours(row.emergencyTriageMedianHours),
  },
  { id: 'overdue', title: 'Outside Velto overdue', value: row => row.externalOverdue },
];

const facilityColumns: Column<ReferralKpiRow>[] = [
  { id: 'facility', title: 'Facility', value: row => row.facilityName, whole: true },
  { id: 'country', title: 'Country', value: row => row.countryCode },
  ...figureColumns,
];

type Countries = readonly { code: string; name: string }[];

function countryName(countries: Countries, code: string): string {
  const known = countries.find(each => each.code === code);
  return known?.name ?? (code === 'unknown' || code === '' ? 'Country not set' : code);
}

/** Days as the server counts them here: by universal time. */
const utcDay = (daysAgo: number) =>
  new Date(timeNow().getTime() - daysAgo * 86_400_000).toISOString().slice(0, 10);

interface ReferralKpisPanelProps {
  countries: Countries;
  setError: (text: string) => void;
}

/** How referrals between facilities went, in the countries that somebody governs. */
export function ReferralKpisPanel({ countries, setError }: ReferralKpisPanelProps) {
  const [from, setFrom] = useState(() => utcDay(29));
  const [to, setTo] = useState(() => utcDay(0));
  const [countryCode, setCountry] = useState('');
  const kpis = useBannerLoad(setError, {
    choice: [from, to, countryCode],
    load: async signal =>
      platformKpisOf(await referralReportsService.getPlatformKpis({ from, to, countryCode }, signal)),
  });
  const columns: Column<ReferralKpiRow>[] = [
    { id: 'country', title: 'Country', value: row => countryName(countries, row.countryCode) },
    ...figureColumns,
  ];
  return (
    <PageCard title="Referral KPIs">
      <Text size="sm" c="gray.7" mb="md">
        Referrals sent by facilities in the countries you govern, counted once from the referring side. Each
        facility sees its own detail in Reports → Referrals.
      </Text>
      <div className="rf-kpi-filters">
        <DateInput
          label="From"
          max={to}
          value={from}
          onChange={event => event.target.value && setFrom(event.target.value)}
        />
        <DateInput
          label="To"
          min={from}
          max=""
          value={to}
          onChange={event => event.target.value && setTo(event.target.value)}
        />
        <Select
          label="Country"
          searchable
          allowDeselect={false}
          data={[
            { value: '', label: 'All in your scope' },
            ...countries.map(({ code, name }) => ({ value: code, label: name })),
          ]}
          value={countryCode}
          onChange={code => setCountry(code ?? '')}
        />
      </div>
      <Loaded from={kpis} failed="The figures could not be loaded.">
        {found => (
          <div className="rf-kpis">
            <Text fw={600} my="md">
              {summaryOf(found)}
            </Text>
            <DataTable
              label="By country"
              rows={found.byCountry}
              columns={columns}
              rowKey={row => row.countryCode}
              empty="No referrals in this period."
            />
            <Text component="h3" fw={600} mt="lg" mb="xs">
              By referring facility
            </Text>
            <DataTable
              label="By referring facility"
              rows={found.byFacility}
              columns={facilityColumns}
              rowKey={row => row.facilityId}
              pageSize={25}
              empty="No referrals in this period."
            />
          </div>
        )}
      </Loaded>
    </PageCard>
  );
}

const summaryOf = (found: PlatformReferralKpis): string =>
  [
    `${found.sent ?? '—'} referrals sent`,
    `closed loop ${formatReferralRate(found.closedLoopRate)}`,
    `counter-referrals back ${formatReferralRate(found.receivedBackRate)}`,
    `emergency triage median ${formatReferralHours(found.emergencyTriageHours)}`,
    `outside Velto ${found.issuedOutside ?? '—'} (${found.overdueOutside ?? '—'} overdue)`,
    found.truncated && 'very busy period: counts are capped',
  ]
    .filter(Boolean)
    .join(' · ');
