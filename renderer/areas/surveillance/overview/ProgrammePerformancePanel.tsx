/*
 * Shows a card for each surveillance programme over a span of days, with an export to CSV and a
 * way on to the programme pages. The days come from the caller's range or, without one, from the
 * period chosen in the panel. The loaded answer is turned into display summaries once, and the
 * cards, the count in the note and the CSV all read those same summaries. Figures are asked for
 * again on a timer and whenever the application announces that programmes have changed.
 */
import { ActionIcon, Button, Group, Select, Tooltip } from '@mantine/core';
import { IconDownload } from '@tabler/icons-react';
import { type CSSProperties, useState } from 'react';
import { byServers } from '#core/http/serverTime';
import { expectAnswer } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { Oldness } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { download } from '#ui/files/saveFile';
import { PageCard } from '#ui/page/PageCard';
import { useAppEvent } from '#ui/shell/useAppEvent';
import { FIGURES_EVERY_MS } from '../services/overviewFigures';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { isoDateFromToday } from '../services/surveillanceDays';
import { formatSurveillanceDate } from '../shared/surveillanceDates';
import { useGeoScope } from '../shared/useGeoScope';
import {
  PROGRAMME_PERIODS,
  type ProgrammeSummary,
  programmeDays,
  programmeSummary,
  programmesCsv,
  programmesIn,
} from './programmeRules';

/**
 * Keyed by the exact status words of a summary. A new status needs a colour here, or its tag is
 * given none.
 */
const STATUS_COLORS = { Critical: 'critical', Alert: 'warning', Normal: 'good' };

export function ProgrammeCard(props: ProgrammeSummary & { onViewDetails: () => void }) {
  const { title, subtitle, status, value, label, trend, coverage, progress, color, untold } = props;
  // An empty trend reads as no change and takes the upward arrow. The leading sign picks the arrow
  // and is then cut off: "+3%" becomes ↑ 3% and "-2%" becomes ↓ 2%.
  const text = trend || '+0%';
  const isUp = text.startsWith('+');
  return (
    <article className="so-programme" style={{ '--fill': color } as CSSProperties}>
      <h4 title={subtitle}>
        <span>{title}</span>
        <Tag color={untold.status ? 'gray' : STATUS_COLORS[status]}>
          {status}
          {untold.status && ' · not reported'}
        </Tag>
      </h4>
      <span>
        <strong>{value}</strong> {label}
      </span>
      <span data-trend={untold.trend ? 'untold' : isUp ? 'up' : 'down'}>
        {untold.trend ? (
          'Change not reported'
        ) : (
          <>
            {isUp ? '↑' : '↓'} {text.replace(/^[+-]/, '')} <small>vs last month</small>
          </>
        )}
      </span>
      <div aria-hidden="true">
        <i style={{ width: `${progress}%` }} />
      </div>
      <span>{untold.coverage ? `${coverage} · not reported` : coverage}</span>
      <Button size="compact-xs" variant="subtle" onClick={props.onViewDetails}>
        View Details →
      </Button>
    </article>
  );
}

interface ProgrammePerformancePanelProps {
  /** The programme to begin with, if one was chosen. */
  onViewProgrammes: (programme?: string) => void;
  /**
   * Takes precedence over the panel's own period, and the period choice is disabled as long as it
   * is given.
   */
  dateRange?: { from: string; to: string };
}

/** How each programme stands, beside the same time before. */
export function ProgrammePerformancePanel({ onViewProgrammes, dateRange }: ProgrammePerformancePanelProps) {
  const { countryCode, isNationalScope } = useGeoScope();
  // Has to be one of the keys of PROGRAMME_PERIODS, since those are the choices offered and
  // programmeDays is asked with it.
  const [period, setPeriod] = useState('This Week');
  const { from, to } = dateRange ?? programmeDays(period);
  const programmes = useLoaded({
    choice: [countryCode],
    view: [from, to],
    every: FIGURES_EVERY_MS,
    // The request carries only the days. The country is not sent, yet it stands in choice above,
    // because the programmes on screen belong to the country in scope.
    load: async signal => {
      const answer = expectAnswer(
        await surveillanceApiClient.getProgrammePerformance({ dateFrom: from, dateTo: to }, { signal }),
      );
      // Summaries are made here and not while drawing, so everything below works on finished texts
      // and the export matches the cards.
      return programmesIn(answer).map(programmeSummary);
    },
  });
  // Lets other parts of the application that change a programme bring this panel up to date
  // without waiting for the timer.
  useAppEvent('surveillance:programmes-updated', () => void programmes.reload());
  // Empty both before the first answer and when there are no programmes. The note below the cards
  // tests programmes.data instead, so that it does not claim "all 0 programmes" before anything
  // has come.
  const rows = programmes.data ?? [];
  // Counts rows of a former choice as busy too, so the period cannot be changed again until the
  // cards match the one already chosen.
  const isBusy = programmes.loading || programmes.refreshing || programmes.former;

  // The order of the tests matters. Rows come first, so a refresh or a failed reload leaves the
  // cards standing; busy comes before the error, so "Try again" shows progress; "No programmes
  // found" is left for an answer that really was empty.
  const body = () => {
    // A programme without an id is keyed by its position and opened by its title, so
    // onViewProgrammes may receive either an id or a title.
    if (rows.length > 0)
      return (
        <div className="so-programmes" data-former={programmes.former || undefined}>
          {rows.map((programme, at) => (
            <ProgrammeCard
              key={programme.id || at}
              {...programme}
              onViewDetails={() => onViewProgrammes(programme.id || programme.title)}
            />
          ))}
        </div>
      );
    if (isBusy) return <EmptyState type="dashboard" size="medium" title="Loading programmes..." />;
    if (programmes.error)
      return (
        <EmptyState
          size="medium"
          title="Unable to load programmes"
          action={{ label: 'Try again', onClick: () => void programmes.reload() }}
        />
      );
    return (
      <EmptyState
        type="dashboard"
        size="medium"
        title="No programmes found"
        description="There are currently no active surveillance programmes in the system. Create a programme to see performance metrics here."
      />
    );
  };
  return (
    <PageCard
      title="Programme Performance"
      flush
      tools={
        <Group gap={6} wrap="nowrap">
          <Select
            size="xs"
            w={112}
            aria-label="Period of the programmes"
            allowDeselect={false}
            disabled={isBusy || dateRange !== undefined}
            data={Object.keys(PROGRAMME_PERIODS)}
            value={period}
            onChange={chosen => chosen && setPeriod(chosen)}
          />
          <Button size="xs" variant="default" onClick={() => onViewProgrammes()}>
            Manage Programs
          </Button>
          <Tooltip label="Export">
            <ActionIcon
              aria-label="Export the programmes"
              disabled={rows.length === 0}
              onClick={() =>
                download(
                  new Blob([programmesCsv(rows)], { type: 'text/csv' }),
                  `programme-performance-${isoDateFromToday()}.csv`,
                )
              }
            >
              <IconDownload size={18} />
            </ActionIcon>
          </Tooltip>
        </Group>
      }
    >
      {programmes.data && <Oldness from={programmes} />}
      {body()}
      {programmes.data && (
        <p className="so-note">
          {isNationalScope ? 'National view' : 'Your area'} — all {rows.length} programmes · Data as of{' '}
          {programmes.loadedAt > 0 ? formatDateTime(byServers(programmes.loadedAt)) : 'an unknown time'} ·{' '}
          {formatSurveillanceDate(from, 'short')} to {formatSurveillanceDate(to, 'short')}
        </p>
      )}
    </PageCard>
  );
}
