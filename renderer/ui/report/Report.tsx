import { createContext, type ReactNode, useContext, useEffect, useId, useMemo, useRef } from 'react';
import { formatDay } from '#core/kit/dates';
import type { DayRange } from '#core/kit/periods';
import { ActionError } from '../data/ActionError';
import { useAction } from '../data/useAction';
import { type LoadedState, useLoaded } from '../data/useLoaded';
import { SaveFileButton } from '../files/SaveFileButton';
import { saveFile } from '../files/saveFile';
import { PeriodPicker } from '../inputs/PeriodPicker';
import { PageHeader } from '../page/PageHeader';
import { ViewTabs } from '../page/ViewTabs';
import { type FilePart, reportCsv } from './reportFile';
import type { ReportPeriod } from './usePeriod';
import './report.css';

interface Standing {
  period: ReportPeriod;
  /** What each part would put into the file now, by its place on the page. */
  files: Map<string, () => FilePart>;
}

const ReportContext = createContext<Standing | undefined>(undefined);

interface ReportProps {
  title: ReactNode;
  period: ReportPeriod;
  /** Offers all parts as one file of this name, without its ending. */
  exportAs?: string;
  /** Offers only the named periods, side by side. */
  named?: boolean;
  /** Further buttons, right of the period. */
  tools?: ReactNode;
  /** `ReportFigures`, `ReportTable`, `ReportChart`, `ReportPart`: each loads and fails by itself. */
  children: ReactNode;
}

const datesOf = ({ days, label }: ReportPeriod) =>
  !days || days.start === days.end ? label : `${formatDay(days.start)} to ${formatDay(days.end)}`;

/** A page of figures: the period stands above everything, and is true for every part that says no other. */
export function Report({ title, period, exportAs, named, tools, children }: ReportProps) {
  const files = useRef<Standing['files']>(new Map()).current;
  const standing = useMemo(() => ({ period, files }), [period, files]);
  const save = useAction(
    () => saveFile({ name: `${exportAs}.csv`, content: reportCsv([...files.values()].map(part => part())) }),
    { done: false, failed: 'The figures could not be exported.' },
  );
  return (
    <ReportContext.Provider value={standing}>
      <PageHeader title={title} detail={datesOf(period)}>
        {named ? (
          <ViewTabs
            label="Period"
            value={period.field.value}
            onChange={period.field.onChange}
            options={period.field.presets}
          />
        ) : (
          <PeriodPicker {...period.field} />
        )}
        {tools}
        {exportAs && <SaveFileButton of={save} />}
      </PageHeader>
      <ActionError of={save} />
      <div className="ui-report">{children}</div>
    </ReportContext.Provider>
  );
}

export interface PartRequest<Data> {
  title: string;
  /** Asks for the figures of these days; without any, of all time. */
  load: (days: DayRange | undefined, signal: AbortSignal) => Promise<Data>;
  /** What else the figures hang on: a ward, a kind. */
  choice?: readonly unknown[];
  changes?: readonly string[];
  /** Of which time they are, where that is not the period of the report: "now", "last 6 months". */
  time?: string;
}

/** Loads one part for the report's period; figures of a former period never stand under a new one. */
export function useReportPart<Data>(
  { title, load, choice = [], changes, time }: PartRequest<Data>,
  fileOf?: (data: Data) => Pick<FilePart, 'headings' | 'rows'>,
): { of: LoadedState<Data>; time: string } {
  const standing = useContext(ReportContext);
  if (!standing) throw new Error('A part of a report stands inside of a Report.');
  const { period, files } = standing;
  const days = time ? undefined : period.days;
  const of = useLoaded({
    choice: [days?.start, days?.end, ...choice],
    load: signal => load(days, signal),
    changes,
  });
  const shownTime = time ?? period.label;

  const key = useId();
  const { data } = of;
  useEffect(() => {
    if (!fileOf) return;
    files.set(key, () => ({
      title,
      time: shownTime,
      headings: [],
      ...(data !== undefined && fileOf(data)),
    }));
  });
  useEffect(() => () => void files.delete(key), [files, key]);
  return { of, time: shownTime };
}
