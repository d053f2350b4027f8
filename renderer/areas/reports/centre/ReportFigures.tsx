/*
 * Loads the figures of a report and draws them above its records. A department's report first
 * settles which department is meant and only then asks for figures; a facility's report asks at
 * once. Both go through useReportData, which pairs the answer with the names of the parts that
 * failed, and through ReportBody, which turns the answer into a figure set by the read function it
 * is given. The tiles of a department are loaded separately, so their failure does not hold back
 * the figures.
 */
import { Alert, Button, Group, Text } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { Fragment, type ReactNode } from 'react';
import { departmentsService } from '#areas/departments/services/departmentsService';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { isRecord } from '#core/kit/answers';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { StatTiles } from '#ui/page/StatTiles';
import { departmentHeading, type ReportDefinition, type ReportRange } from '../services/reportCatalogue';
import { followsPeriod, REPORT_LOADERS, reportTime, unloadedParts } from '../services/reportLoaders';
import { ReportContentCard } from '../shared/ReportDataTable';
import { REPORT_PARTS } from '../vocabulary';
import { departmentsOfReport } from './centreRules';
import { FiguresView } from './FiguresView';
import { departmentFigures } from './figures/departmentFigures';
import { facilityFigures } from './figures/facilityFigures';
import { type FigureSet, tile } from './figures/figureSet';

/**
 * Without both dates a report is asked for with an empty range, whatever its period is called.
 */
interface FiguresProps {
  report: ReportDefinition;
  startDate?: string;
  endDate?: string;
  /** How the chosen time is called. */
  period: string;
}

/** What a report is asked with; one whose figures are always of now is not loaded anew with each period. */
const rangeOf = ({ report, startDate, endDate }: FiguresProps): ReportRange =>
  startDate && endDate && followsPeriod(report.id) ? { startDate, endDate } : {};

/** The figures of a report that is not of one department. */
export function FacilityReportView(props: FiguresProps) {
  const { report, period } = props;
  // No department is passed; the load waits for one only where the report is of the category
  // "dept".
  const figures = useReportData(report, undefined, rangeOf(props));
  return (
    <ReportBody
      from={figures}
      report={report}
      period={period}
      read={data => facilityFigures(report.id, data)}
    />
  );
}

interface DepartmentReportViewProps extends FiguresProps {
  /** The one that asks; the facility's own department of that kind when left out. */
  departmentId?: string;
}

/** The figures of a department's report, below what the department has to do now. */
export function DepartmentReportView(props: DepartmentReportViewProps) {
  const { report, period } = props;
  // The first department of this list is the one whose figures are shown; the others are merely
  // named in a note.
  const departments = useLoaded({
    choice: [report.dept, props.departmentId],
    load: async signal => {
      // A given department needs no lookup. Its name may stay empty, as names are printed only
      // when there are several.
      if (props.departmentId) return [{ id: props.departmentId, name: '' }];
      const own = departmentsOfReport(await departmentsService.getAll({}, signal), report.dept);
      // An entry with an empty id says that the lookup is done and found none. An empty list would
      // leave departmentId undefined, and the figures would wait for ever.
      return own.length > 0 ? own : [{ id: '', name: '' }];
    },
  });
  // Undefined while the departments are loading, which holds the figures back; an empty string
  // lets them load.
  const departmentId = departments.data?.[0]?.id;
  const figures = useReportData(report, departmentId, rangeOf(props));
  const { label } = departmentHeading(report.dept);
  return (
    <Loaded from={departments} failed="Failed to load report data">
      {([{ id, name } = { id: '', name: '' }, ...others]) => (
        <>
          {others.length > 0 && (
            <Text size="sm" c="gray.7" mb="xs">
              The figures are of {name}. The records below are also of{' '}
              {others.map(each => each.name).join(', ')}.
            </Text>
          )}
          {id && <DepartmentSummaryTiles departmentId={id} />}
          <ReportBody
            from={figures}
            report={report}
            period={period}
            isElsewhere={!id}
            read={data => departmentFigures(report.id, data, label)}
          />
        </>
      )}
    </Loaded>
  );
}

/** Answers of a former report or period are dropped; the time of most figures is their server's own. */
function useReportData(report: ReportDefinition, departmentId?: string, range: ReportRange = {}) {
  // A report without a loader gets undefined here and ends as data: null, for which ReportBody
  // shows the description instead of figures.
  const load = REPORT_LOADERS[report.id];
  // For a report that does not follow the period, rangeOf leaves both dates undefined, so picking
  // other days changes nothing in this key.
  return useLoaded({
    choice: [report.id, departmentId, range.startDate, range.endDate],
    when: report.cat !== 'dept' || departmentId !== undefined,
    load: async () => {
      // The empty id of a department that was not found becomes undefined again before the loader
      // sees it.
      const data = (await load?.(departmentId || undefined, range)) ?? null;
      return { data, missing: unloadedParts(data) };
    },
  });
}

/**
 * Used for the request and for the words on the tile, so that the two cannot disagree.
 */
const SUMMARY_DAYS = 30;

/** What the department has to do, whatever its report is about. */
export function DepartmentSummaryTiles({ departmentId }: { departmentId: string }) {
  const summary = useLoaded({
    choice: [departmentId],
    load: signal => departmentWorkspaceService.summary(departmentId, SUMMARY_DAYS, signal),
  });
  const { data, error } = summary;
  // Builds one tile for three states: from the answer when there is one, with null after a
  // failure, and with undefined while nothing has come yet. An answer that is already here wins
  // over a later error.
  const value = (label: string, places: string, tone?: 'blue' | 'green' | 'red', detail = 'now') => {
    if (data) return tile(data, label, places, { tone, detail });
    return { label, value: error ? null : undefined, detail };
  };
  // Whoever may not open the department is told so by the report itself.
  if (isRecord(error) && error.status === 403) return null;
  // Only a 403 hides the tiles. After any other error they stay, with null for their values.
  return (
    <StatTiles
      flat
      tiles={[
        value('Active Patients', 'activePatients › patients', 'blue', 'on the department’s list'),
        value('New This Period', 'newThisPeriod', 'green', `last ${SUMMARY_DAYS} days`),
        value('Follow-ups Due', 'followUpsDueToday › followUpsDue', undefined, 'today'),
        value('High Risk', 'highRisk', 'red'),
      ]}
    />
  );
}

interface ReportBodyProps {
  from: ReturnType<typeof useReportData>;
  report: ReportDefinition;
  period: string;
  /** What works for the hospital elsewhere has no board here. */
  isElsewhere?: boolean;
  /**
   * Called only with an answer that is not null, and again in each render that shows figures.
   */
  read: (data: unknown) => FigureSet;
}

function ReportBody({ from, report, period, isElsewhere, read }: ReportBodyProps) {
  // The time differs by part, since some figures follow the chosen period and others do not; the
  // period label is handed on for reportTime to decide.
  const timeOf = (part?: string) => reportTime(report.id, part, period);
  // True only if there is nothing to show. When a reload fails, earlier figures stay on screen
  // without the card.
  const hasFailed = from.data === undefined && Boolean(from.error);
  // A failure message gets a card around it, while figures are laid out without one. Changing the
  // frame remounts what is inside, but the loaded data is held by the caller and survives.
  const Frame = hasFailed ? PageCard : Fragment;
  return (
    <div className="rc-figures">
      <Frame>
        <Loaded from={from} failed="Failed to load report data">
          {({ data, missing }) =>
            data === null ? (
              !isElsewhere && <ReportDetails>{report.desc}</ReportDetails>
            ) : (
              <>
                {missing.length > 0 && (
                  <MissingParts parts={missing} onRetry={from.reload} busy={from.refreshing} />
                )}
                <FiguresView of={read(data)} timeOf={timeOf} />
              </>
            )
          }
        </Loaded>
      </Frame>
    </div>
  );
}

const ReportDetails = ({ children }: { children: ReactNode }) => (
  <ReportContentCard title="Report Details">
    <Text size="sm">{children}</Text>
    <Text size="sm" c="gray.7" mt="xs">
      Data will appear here once the backend endpoint is available.
    </Text>
  </ReportContentCard>
);

interface MissingPartsProps {
  /**
   * Keys of REPORT_PARTS; one that has no entry there is printed as it is.
   */
  parts: readonly string[];
  onRetry: () => void;
  busy: boolean;
}

/** Figures that could not be loaded must not pass for zero. */
const MissingParts = ({ parts, onRetry, busy }: MissingPartsProps) => (
  <Alert color="warning" icon={<IconAlertTriangle size={18} />} py="xs" mb="md">
    <Group justify="space-between">
      <Text size="sm">
        Could not be loaded: {parts.map(part => REPORT_PARTS[part] ?? part).join(', ')}. What stands as “—” is
        not known.
      </Text>
      <Button variant="default" size="compact-sm" loading={busy} onClick={onRetry}>
        Try again
      </Button>
    </Group>
  </Alert>
);
