/*
 * Draws what stands around the surveillance map: a load failure alert, cards with figures, lists
 * of areas and places, and the legend. The components keep no data of their own. Figures and load
 * states come in through props, and presses go back out through callbacks with a code, key or
 * place. Both lists run through one ordered wrapper, which holds back the sight of the rows until
 * the states that decide their order are in. Throughout, a counted zero, a missing report and a
 * figure not yet known are told apart in text and data attributes.
 */
import { Alert, Button, CloseButton, UnstyledButton } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import type { CSSProperties, ReactNode } from 'react';
import { formatDay, formatTime, isToday } from '#core/kit/dates';
import { inWords } from '#core/kit/words';
import { useAllMixed } from '#ui/data/useAllThere';
import type { LoadedState } from '#ui/data/useLoaded';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { SteadyList } from '#ui/table/SteadyList';
import { type AreaFigure, colourOf } from './choroplethRules';
import type { PanelStat } from './mapRules';
import { FACILITY_MARKER_STYLES } from './mapVocabulary';
import type { DistrictPlace } from './useDistrictPlaces';

/** One line above figures that are none: what failed would else read as "nobody". */
export function NotLoaded({ of: states, what }: { of: readonly LoadedState<unknown>[]; what: string }) {
  // A state that has an error but still holds earlier data does not count as failed, since its
  // figures can still be read. An empty result is data too; only undefined means that nothing
  // came.
  const failed = states.filter(state => state.error && state.data === undefined);
  if (failed.length === 0) return null;
  // Trying again reloads just the failed states, side by side, and leaves those that have data
  // alone. The button shows loading as long as one of the failed ones is busy.
  return (
    <Alert className="ma-not-loaded" role="alert" color="red" p={8} icon={<IconAlertTriangle size={16} />}>
      {what} could not be loaded.{' '}
      <Button
        size="compact-xs"
        variant="subtle"
        color="red"
        loading={failed.some(state => state.refreshing || state.loading)}
        onClick={() => void Promise.all(failed.map(state => state.reload()))}
      >
        Try again
      </Button>
    </Alert>
  );
}

interface PanelProps {
  title: string;
  detail?: ReactNode;
  /**
   * Ends up as a data attribute for the stylesheet. False is turned into undefined, because React
   * would write a false data attribute out as the text "false", and a selector on its mere
   * presence would match.
   */
  grows?: boolean;
  children: ReactNode;
}

export const Panel = ({ title, detail, grows, children }: PanelProps) => (
  <section className="ma-card" data-grows={grows || undefined} aria-label={title}>
    <header className="ma-head">
      <h2>{title}</h2>
      {detail && <small>{detail}</small>}
    </header>
    {children}
  </section>
);

/** `quiet`: nobody knows yet, or it could not be loaded, which is not none. */
export const Stats = ({ stats, quiet }: { stats: readonly PanelStat[]; quiet?: boolean }) => (
  <dl className="ma-stats" data-quiet={quiet || undefined}>
    {stats.map(({ label, value }) => (
      <div key={label}>
        <dt>{label}</dt>
        <dd>{quiet ? '—' : value}</dd>
      </div>
    ))}
  </dl>
);

/**
 * A told zero reads "0", a silent area "no report", and whatever other state there is a dash, so
 * that a number appears only where one was reported.
 */
const figureText = ({ state, value }: AreaFigure) =>
  state === 'told' ? value.toLocaleString('en') : state === 'silent' ? 'no report' : '—';

interface OrderedListProps {
  /** What its order hangs on. It is seen once that is there: until then each row would stand in another place. */
  by: readonly LoadedState<unknown>[];
  children: ReactNode;
}

/**
 * The rows are rendered in both cases; only the class changes. Callers must therefore pass in
 * every state their sorting uses, or rows become visible and then jump.
 */
function OrderedList({ by, children }: OrderedListProps) {
  const isInPlace = useAllMixed(...by);
  return <SteadyList className={isInPlace ? 'ma-list' : 'ma-list ui-below'}>{children}</SteadyList>;
}

interface AreaListProps extends Pick<OrderedListProps, 'by'> {
  figures: readonly AreaFigure[];
  onOpen: (code: string) => void;
}

/** The same as the map says, for the keyboard too. */
export function AreaList({ by, figures, onOpen }: AreaListProps) {
  // The longest bar belongs to the highest figure in this list. The floor of 1 covers an empty
  // list, where the maximum would be minus infinity, and a list of zeros, where the share would
  // divide by zero.
  const most = Math.max(1, ...figures.map(({ value }) => value));
  return (
    <OrderedList by={by}>
      {figures.map(figure => {
        const { code, name, state, value } = figure;
        // Passed on as a CSS custom property, which the React style type does not know, hence the
        // cast below. Bars are drawn only above zero and are at least 3% wide: with a highest
        // figure of 200, 50 gives 25%, while 2 would give 1% and is widened to 3%.
        const fill = { '--fill': colourOf(value, most, '#fff') };
        return (
          <li key={code}>
            <UnstyledButton className="ma-area" onClick={() => onOpen(code)}>
              <span>{name}</span>
              {value > 0 && (
                <i style={{ ...fill, width: `${Math.max(3, (value / most) * 100)}%` } as CSSProperties} />
              )}
              <b data-quiet={state !== 'told' || undefined}>{figureText(figure)}</b>
            </UnstyledButton>
          </li>
        );
      })}
    </OrderedList>
  );
}

/**
 * Without a time the text says so. A report of today shows its hour, an older one its day.
 */
const reportText = (at: string) => {
  if (!at) return 'Last report unknown';
  return `Last report ${isToday(at) ? `today ${formatTime(at)}` : formatDay(at)}`;
};

interface PlaceListProps extends Pick<OrderedListProps, 'by'> {
  places: readonly DistrictPlace[];
  /** Whether something is counted at each place; else its kind stands there. */
  counts: boolean;
  /**
   * Key of the open place. If it matches no row, none is pressed and no position button appears.
   */
  open: string;
  onOpen: (key: string) => void;
  /** Corrects the position of a facility. */
  onPosition?: (place: DistrictPlace) => void;
}

/**
 * The position button needs both an open row and a handler, so leaving out the handler makes the
 * list read-only. Pressing the open row calls the same callback again; what that means is up to
 * the caller.
 */
export const PlaceList = ({ by, places, counts, open, onOpen, onPosition }: PlaceListProps) => (
  <OrderedList by={by}>
    {places.map(place => {
      const { key, name, type, count, reportedAt, lat } = place;
      // Null and undefined differ here: null is a place that did not report, undefined one whose
      // count is not known. Zero passes the nullish check and reads "0", though it is styled as
      // quiet like the other two. Only null marks the report line as late.
      const figure = count === null ? 'no report' : (count?.toLocaleString('en') ?? '—');
      return (
        <li key={key}>
          <UnstyledButton className="ma-place" aria-pressed={key === open} onClick={() => onOpen(key)}>
            <b>{name}</b>
            <em data-quiet={!count || undefined}>{counts ? figure : inWords(type)}</em>
            <small data-late={count === null || undefined}>
              {reportText(reportedAt)} <SyncPendingBadge item={place.record} />
            </small>
          </UnstyledButton>
          {key === open && onPosition && (
            <Button size="compact-xs" variant="subtle" ml={8} mb={6} onClick={() => onPosition(place)}>
              {lat === undefined ? 'Set position' : 'Correct position'}
            </Button>
          )}
        </li>
      );
    })}
  </OrderedList>
);

interface AreaSummaryCardProps {
  title: string;
  detail: string;
  /**
   * Printed as given, with no quiet form, so the caller decides what stands for an unknown figure.
   * Labels serve as React keys and must differ.
   */
  figures: readonly PanelStat[];
  onClear: () => void;
  children?: ReactNode;
}

/** The open district or village with its figures. */
export const AreaSummaryCard = ({ title, detail, figures, onClear, children }: AreaSummaryCardProps) => (
  <section className="ma-card" data-grows aria-label={title}>
    <header className="ma-head">
      <span>
        <h2>{title}</h2>
        <small>{detail}</small>
      </span>
      <CloseButton aria-label="Clear selection" title="Clear selection" onClick={onClear} />
    </header>
    <dl className="ma-figures">
      {figures.map(({ label, value }) => (
        <div key={label}>
          <dt>{label}</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
    {children}
  </section>
);

interface KeyProps {
  silent?: boolean;
  round?: boolean;
  fill?: string;
  children: ReactNode;
}

/**
 * A round key carries a sign inside, "?" for silent and "0" otherwise, while a square one stays
 * empty. Without a fill the background is left to the stylesheet.
 */
const Key = ({ silent, round, fill, children }: KeyProps) => (
  <span>
    <i
      className="ma-key"
      data-silent={silent || undefined}
      data-round={round || undefined}
      style={{ background: fill }}
    >
      {round && (silent ? '?' : '0')}
    </i>
    {children}
  </span>
);

interface LegendProps {
  /** What the figures count, and of which days. */
  title: string;
  what: string;
  /** What carries a figure; "pins" carry none. */
  level: 'district' | 'village' | 'facility' | 'pins';
  /**
   * Highest figure on the map and the right end of the ramp. At zero the ramp is left out
   * altogether.
   */
  most: number;
  /** The colour of areas without any on this base map. */
  zero: string;
}

/** The colours that really occur: where there are few cases, none is dark red. */
const rampUpTo = (most: number) =>
  [0.001, 0.25, 0.5, 0.75, 1].map(part => colourOf(most * part, most, '#FFFFFF'));

/**
 * Pins and facilities return early with keys of their own. Districts and villages share the ramp,
 * but only districts add the keys for zero and for no report.
 */
export function MapLegend({ title, what, level, most, zero }: LegendProps) {
  if (level === 'pins')
    return (
      <div className="ma-over ma-legend">
        <h3>{title}</h3>
        <div className="ma-keys">
          {Object.entries(FACILITY_MARKER_STYLES).map(([type, { color }]) => (
            <span key={type}>
              <i className="ma-dot" style={{ background: color }} />
              {inWords(type)}
            </span>
          ))}
        </div>
      </div>
    );
  if (level === 'facility')
    return (
      <div className="ma-over ma-legend">
        <h3>{title}</h3>
        <div className="ma-keys">
          <Key round>0 {what}</Key>
          <Key round silent>
            No report in this period
          </Key>
        </div>
      </div>
    );
  // Marks at 1 and at each quarter below the highest figure: 10 gives 1, 3, 5 and 8, with 10
  // itself set apart at the end. Small figures round to the same number, as 5 does with 1, and the
  // set keeps React keys unique. Up to 4 only the highest figure is written.
  const ticks = [...new Set([1, ...[1, 2, 3].map(part => Math.max(1, Math.round((most * part) / 4)))])];
  return (
    <div className="ma-over ma-legend">
      <h3>{title}</h3>
      {most > 0 && (
        <div className="ma-ramp">
          <i style={{ background: `linear-gradient(90deg, ${rampUpTo(most).join(', ')})` }} />
          {most > 4 && ticks.map(tick => <span key={tick}>{tick.toLocaleString('en')}</span>)}
          <span className="ma-most">{most.toLocaleString('en')}</span>
        </div>
      )}
      {level === 'district' && (
        <div className="ma-keys">
          <Key fill={zero}>0 {what}</Key>
          <Key silent>No report</Key>
        </div>
      )}
    </div>
  );
}
