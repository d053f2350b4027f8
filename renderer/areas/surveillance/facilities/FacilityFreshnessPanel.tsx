/*
 * Shows how recently facilities have reported: three bands with their counts on top, then category
 * tabs and a search, then one entry for each facility. The panel holds no state; period, category
 * and search text belong to the caller, who also hands in the rows to list. The state of loading
 * comes separately in `from`, which decides whether counts and list can be shown yet.
 */
import { Box, Group, Text } from '@mantine/core';
import { IconBuildingHospital, IconCalendar } from '@tabler/icons-react';
import { timeNow } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import type { LoadedState } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { SearchBox } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { DayRange, type Days } from '../shared/DayRange';
import { FACILITY_CATEGORIES, type FreshnessRow } from './activityRules';

/**
 * The hours are text for the reader and nothing is computed from them: a row arrives with its
 * status. `status` must be in lower case, since the status of a row is lowered before the two are
 * compared.
 */
const BANDS = [
  {
    band: 'Fresh',
    status: 'fresh',
    range: '0 – 24 h',
    description: 'Facility reported within expected window',
    color: 'good',
  },
  {
    band: 'Stale',
    status: 'stale',
    range: '24 – 72 h',
    description: 'Overdue. May have connectivity or compliance issue.',
    color: 'warning',
  },
  {
    band: 'Offline',
    status: 'offline',
    range: '> 72 h',
    description: 'Not reporting. Escalate to district coordinator.',
    color: 'critical',
  },
] as const;

interface FacilityFreshnessPanelProps {
  /**
   * The rows to list, which the caller may already have narrowed by the search.
   */
  data: readonly FreshnessRow[];
  summary?: { fresh: number; stale: number; offline: number };
  search: string;
  onSearch: (text: string) => void;
  activeCategory: string;
  onCategoryChange: (category: string) => void;
  /**
   * A span of days with a beginning and an end, in spite of the singular name.
   */
  selectedDate: Days;
  onDateChange: (days: Days) => void;
  /** What the facilities come from: until they are there the tabs above them stay where they are. */
  from: LoadedState<unknown>;
}

/** Who has reported, and who is silent. */
export function FacilityFreshnessPanel(props: FacilityFreshnessPanelProps) {
  const { data, summary, from, search, onSearch, activeCategory, onCategoryChange } = props;
  const { selectedDate, onDateChange } = props;
  const today = timeNow().toLocaleDateString('en-US', { month: 'short', day: 'numeric', year: 'numeric' });
  // The summary goes first because `data` may be narrowed: with 'Lae' typed in the search the list
  // shrinks, but the bands should still count everybody. A zero in the summary is kept, as ??
  // passes over null and undefined alone.
  const countOf = (status: 'fresh' | 'stale' | 'offline') =>
    summary?.[status] ?? data.filter(row => row.status.toLowerCase() === status).length;
  // The bands and tabs stand outside Loaded and stay in view while the list loads. Until `from`
  // has data the bands show a dash, because '0 Facilities' would read as a finding.
  return (
    <PageCard
      title={
        <>
          Facility freshness{' '}
          <Text span size="sm" c="dimmed">
            {today}
          </Text>
        </>
      }
      tools={
        <Group gap="xs">
          <IconCalendar size={16} aria-hidden />
          <DayRange value={selectedDate} onChange={onDateChange} />
        </Group>
      }
    >
      <div className="surv-fac-bands">
        {BANDS.map(({ band, status, range, description, color }) => (
          <div key={band}>
            <IconBuildingHospital size={20} aria-hidden />
            <b>
              {band} <small>{range}</small>
            </b>
            <Tag color={color}>
              {from.data === undefined
                ? '—'
                : `${countOf(status)} ${countOf(status) === 1 ? 'Facility' : 'Facilities'}`}
            </Tag>
            <span>{description}</span>
          </div>
        ))}
      </div>
      <Group justify="space-between" my="sm">
        <ViewTabs
          label="Category of the facilities"
          value={activeCategory}
          onChange={onCategoryChange}
          options={FACILITY_CATEGORIES.map(value => ({ value, label: value }))}
        />
        <SearchBox value={search} onChange={onSearch} placeholder="Search Facility" />
      </Group>
      <Loaded from={from} failed="Who has reported could not be loaded.">
        {() => (
          <Box role="region" className="surv-fac-fresh" tabIndex={0} aria-label="Last reports">
            {data.map(({ key, name, status, lastSubmitted }) => {
              // A status outside the three bands has no colour here and is shown in its own words.
              const known = BANDS.find(band => band.status === status.toLowerCase());
              return (
                <div key={key}>
                  <b>{name}</b>
                  <Tag color={known?.color}>{known?.band ?? status}</Tag>
                  <span>Last Record submitted {lastSubmitted}</span>
                </div>
              );
            })}
          </Box>
        )}
      </Loaded>
    </PageCard>
  );
}
