/*
 * Draws two vaccination reports, one on coverage and one on reactions. Each tab holds a number of
 * months in its own state, asks immunizationService for that period, and feeds the one answer to
 * both the tiles on top and the table below. The tiles tell three cases apart: a figure, null
 * after a load that failed without an answer, and undefined while nothing has come yet.
 */
import { Alert, Progress, Select } from '@mantine/core';
import { useState } from 'react';
import { asNumber, asText, inside, isRecord, listOf } from '#core/kit/answers';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { StatTiles } from '#ui/page/StatTiles';
import { CellLines } from '#ui/table/CellLines';
import { dayColumn } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { formatAgeInDays } from '../../services/doseStatus';
import {
  immunizationService,
  type VaccineCoverageRow,
  type VaccineReactionRow,
} from '../../services/immunizationService';
import { REACTION_SEVERITIES } from '../../vocabulary';

/**
 * Both tabs start at 12 months, so 12 has to stay in this list or the select would open without a
 * matching option.
 */
const MONTHS = [3, 6, 12, 24];

function MonthsChoice({
  label,
  value,
  onChange,
}: {
  label: string;
  value: number;
  onChange: (months: number) => void;
}) {
  // Select works with text, so 12 goes in as "12" and comes back through Number. `chosen &&`
  // leaves out null, and `allowDeselect` stops a second click on the current choice from clearing
  // it.
  return (
    <Select
      aria-label={label}
      w={260}
      data={MONTHS.map(months => ({ value: String(months), label: `${label} ${months} months` }))}
      value={String(value)}
      onChange={chosen => chosen && onChange(Number(chosen))}
      allowDeselect={false}
    />
  );
}

/**
 * Only a missing value becomes a dash; 0 still reads "0 %", so "nothing given" and "not known"
 * stay apart.
 */
const percent = (value: number | undefined) => (value === undefined ? '—' : `${value} %`);
/**
 * Each bound belongs to the better tone: 90 is good, 89 and 70 are warnings, 69 is critical.
 */
const toneOf = (value: number) => (value >= 90 ? 'good' : value >= 70 ? 'warning' : 'critical');

const coverageColumns: Column<VaccineCoverageRow>[] = [
  {
    id: 'dose',
    title: 'Dose',
    whole: true,
    value: row => `${row.vaccineName} ${row.doseNumber}`,
  },
  {
    id: 'age',
    title: 'Due at',
    align: 'left',
    // The value stays a plain number of days; only the cell turns it into words.
    value: row => row.ageInDays,
    cell: row => formatAgeInDays(row.ageInDays),
  },
  { id: 'due', title: 'Due', value: row => row.due },
  { id: 'given', title: 'Given', value: row => row.given },
  {
    id: 'coverage',
    title: 'Coverage',
    align: 'left',
    width: 220,
    value: row => row.coveragePercent,
    // Only the bar is held between 0 and 100; the text shows the figure as it came. 104 draws a
    // full bar beside "104 %", and a missing value draws an empty grey bar beside a dash.
    cell: ({ coveragePercent: value }) => (
      <span className="vx-coverage">
        <Progress
          value={Math.min(100, Math.max(0, value ?? 0))}
          color={value === undefined ? 'gray' : toneOf(value)}
          w={120}
          aria-label="Coverage"
        />
        {percent(value)}
      </span>
    ),
  },
  {
    id: 'onTime',
    title: 'On time',
    value: row => row.onTimePercent,
    cell: row => percent(row.onTimePercent),
  },
];

/** How many of the doses that have fallen due were given. */
export function CoverageTab() {
  const [months, setMonths] = useState(12);
  // `months` stands in `view` as well as in the request; keep the two in step when adding another
  // choice.
  const coverage = useLoaded({
    view: [months],
    load: signal => immunizationService.getCoverage(months, signal),
  });
  const summary = coverage.data?.summary;
  // A summary wins over an error, so figures already loaded stay when both are there. A name that
  // the summary lacks gives null, not 0.
  const figure = (name: string) =>
    summary ? (asNumber(summary[name]) ?? null) : coverage.error ? null : undefined;
  // Only a number gets the percent sign. Null and undefined go to the tile as they are, because
  // `percent` would turn null into "null %" and hide the failed load.
  const share = figure('coveragePercent');
  return (
    <>
      <StatTiles
        flat
        tiles={[
          { label: 'Of due doses given', value: typeof share === 'number' ? percent(share) : share },
          { label: 'Doses given', value: figure('dosesGiven') },
          { label: 'Doses fallen due', value: figure('dosesDue') },
        ]}
      />
      <PageCard
        flush
        title="Coverage"
        tools={<MonthsChoice label="Babies born in the last" value={months} onChange={setMonths} />}
      >
        <p className="vx-note">
          Of the babies whose dose has fallen due: how many got it, and how many got it on time (within 4
          weeks of the due date).
        </p>
        <Loaded
          from={coverage}
          failed="Could not load coverage."
          isEmpty={({ list }) => list.length === 0}
          empty="No doses have fallen due yet for babies in this period."
        >
          {({ list }) => (
            <DataTable
              label="Coverage"
              rows={list}
              rowKey={row => `${row._id} ${row.vaccineName} ${row.doseNumber}`}
              columns={coverageColumns}
            />
          )}
        </Loaded>
      </PageCard>
    </>
  );
}

const reactionColumns: Column<VaccineReactionRow>[] = [
  dayColumn('given', 'Given', row => row.administeredDate, { width: 120 }),
  {
    id: 'child',
    title: 'Child',
    // The value is the name alone; the cell adds the record number on a second line and a dash for
    // a child without a name.
    value: row => asText(row.patient.name),
    cell: ({ patient }) => (
      <CellLines>
        <span>{asText(patient.name) || '—'}</span>
        <span>{asText(patient.mrn)}</span>
      </CellLines>
    ),
  },
  {
    id: 'vaccine',
    title: 'Vaccine',
    whole: true,
    // The word "dose" is put in only before bare digits: "2" becomes "dose 2", while "1st dose"
    // stays as it is and does not say it twice.
    value: row => `${row.vaccineName} ${/^\d+$/.test(row.doseNumber) ? 'dose ' : ''}${row.doseNumber}`,
  },
  { id: 'lot', title: 'Lot', value: row => row.lotNumber || '—', width: 110 },
  {
    id: 'reaction',
    title: 'Reaction',
    width: 320,
    value: row => row.reactionSeverity,
    cell: row => (
      <span className="vx-reacted">
        <REACTION_SEVERITIES.Badge of={row.reactionSeverity} /> {row.adverseReactions}
      </span>
    ),
  },
  { id: 'by', title: 'Recorded by', value: row => row.recordedBy || '—' },
];

/** What vaccines have done to children, and which lots stand out. */
export function ReactionsTab() {
  const [months, setMonths] = useState(12);
  const reactions = useLoaded({
    view: [months],
    load: signal => immunizationService.getReactions(months, signal),
    changes: ['immunization'],
  });
  const summary = reactions.data?.summary;
  const counts = inside(summary?.bySeverity);
  // The alert takes each entry apart, so whatever is not a record has to be dropped first; a null
  // among them would throw.
  const lots = listOf(summary?.lotsWithSeveralReactions).filter(isRecord);
  // Unlike in the coverage tab, a severity missing from a loaded answer counts as 0. The Severe
  // tile turns critical only above that: 0, null and undefined all leave it without a colour.
  const figure = (name: string) =>
    reactions.data ? (asNumber(counts[name]) ?? 0) : reactions.error ? null : undefined;
  return (
    <>
      <StatTiles
        flat
        tiles={[
          { label: 'Severe', value: figure('severe'), color: figure('severe') ? 'critical' : undefined },
          { label: 'Moderate', value: figure('moderate') },
          { label: 'Mild', value: figure('mild') },
        ]}
      />
      {lots.length > 0 && (
        <Alert color="warning" mb="md">
          More than one reaction from the same lot:{' '}
          {lots.map(({ lotNumber, count }) => `${asText(lotNumber)} (${asText(count)})`).join(', ')}. Check
          the batch with the pharmacy.
        </Alert>
      )}
      <PageCard
        flush
        title="Reactions"
        tools={<MonthsChoice label="Doses given in the last" value={months} onChange={setMonths} />}
      >
        <Loaded
          from={reactions}
          failed="Could not load reactions."
          isEmpty={({ list }) => list.length === 0}
          empty="No reactions recorded in this period."
        >
          {({ list }) => <DataTable label="Reactions" rows={list} columns={reactionColumns} people />}
        </Loaded>
      </PageCard>
    </>
  );
}
