/*
 * Lists the reports that fit the facility's country and departments, and lets people narrow them
 * by words, kind and department. The departments are loaded first and cut the catalogue down to
 * `reports`; the filters then choose among those, and the result is shown in groups. Filters are
 * kept here and told to the parent at each change, so that it can hand them back later as
 * `initialFilters`. Opening a report is left to the parent's handlers.
 */
import { Button, Group, Text, Title, UnstyledButton } from '@mantine/core';
import { type CSSProperties, useEffect, useMemo, useState } from 'react';
import { departmentsService } from '#areas/departments/services/departmentsService';
import { facilitySettingsService } from '#areas/facility/services/facilitySettingsService';
import { getDefaultLaboratoryId } from '#core/session/defaultLaboratory';
import { getFacilityCountryCode, getFacilityId } from '#core/session/facilityContext';
import { Tag } from '#ui/badges/Tag';
import { Below } from '#ui/data/Below';
import { LoadFailed } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { SearchBox } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import {
  departmentHeading,
  filterReportCatalogue,
  REPORT_DEPARTMENTS,
  REPORT_GROUPS,
  type ReportDefinition,
  reportDepartmentLabel,
  reportDepartments,
} from '../services/reportCatalogue';
import { REPORT_CATEGORY_ORDER } from '../vocabulary';
import {
  type CentreFilters,
  capitalised,
  facilityDepartments,
  findReports,
  groupReports,
} from './centreRules';
import './report-centre.css';

export type ReportFilters = Partial<CentreFilters>;
type Opens = (report: ReportDefinition) => void;

export interface ReportCenterProps {
  /** Opens any report: show a `ReportPage` in place of the list. The others are asked where it is left out. */
  onOpenUniversalReport?: Opens;
  onOpenComplianceReport?: Opens;
  onOpenDeptReport?: Opens;
  onOpenReport?: Opens;
  /** How somebody left the list, so that they find it again when they come back from a report. */
  initialFilters?: ReportFilters;
  onFiltersChange?: (filters: CentreFilters) => void;
}

/**
 * The number of department chips shown before the rest is folded away.
 */
const FEW = 5;

/** A laboratory or pharmacy that works for the hospital is often a place of its own, and reports to it all the same. */
async function loadDepartments(signal: AbortSignal): Promise<string[]> {
  // The three are asked at the same time. A failed question about the pharmacy merely leaves it
  // out, whereas a failure of the departments or the laboratory fails the whole load.
  const [departments, laboratory, pharmacy] = await Promise.all([
    departmentsService.getAll({}, signal),
    getDefaultLaboratoryId(),
    facilitySettingsService.getLinkedPharmacy(getFacilityId() ?? '', signal).catch(() => undefined),
  ]);
  // Each extra entry is either the department's key or false, so `facilityDepartments` has to cope
  // with false.
  return facilityDepartments(departments, [
    Boolean(laboratory) && 'laboratory',
    Boolean(pharmacy) && 'pharmacy',
  ]);
}

/** Every report that the facility has. */
export function ReportCenter(props: ReportCenterProps) {
  const { initialFilters = {}, onFiltersChange } = props;
  // `initialFilters` is read at the first render and lies over the defaults, so a partial set is
  // enough. Later changes of that prop have no effect.
  const [filters, setFilters] = useState<CentreFilters>({
    searchQuery: '',
    activeCat: 'all',
    activeDept: 'all',
    ...initialFilters,
  });
  // Runs after the first render too, so the parent hears of the starting filters before anybody
  // has touched them. A handler that is new at each render would be called each time.
  useEffect(() => onFiltersChange?.(filters), [filters, onFiltersChange]);
  const change = (changed: ReportFilters) => setFilters({ ...filters, ...changed });

  const own = useLoaded({
    choice: [getFacilityId()],
    load: loadDepartments,
    remember: 'departments with reports',
  });
  // A failed load counts as unknown when there is no list at all. If one is still at hand, it is
  // used and no error is shown.
  const isUnknown = Boolean(own.error) && !own.data;
  // Three cases: the list that was read, nothing after a failure, and the catalogue's own
  // departments while the answer is awaited. The memo keeps the array the same between renders,
  // without which the filtering below would run each time.
  const departments = useMemo(
    () => own.data ?? (isUnknown ? [] : reportDepartments()),
    [own.data, isUnknown],
  );
  const reports = useMemo(
    () => filterReportCatalogue({ country: getFacilityCountryCode(), deptSet: new Set(departments) }),
    [departments],
  );
  // Search and department narrow the groups, but not `reports`. The headings of the groups
  // therefore count what is shown, while the page head and the tabs count all that the facility
  // has.
  const groups = groupReports(findReports(reports, filters));
  const count = (key: string) => reports.filter(({ cat }) => cat === key).length;
  const open = (report: ReportDefinition) => {
    const { onOpenUniversalReport, onOpenComplianceReport, onOpenDeptReport, onOpenReport } = props;
    const byGroup = {
      compliance: onOpenComplianceReport,
      dept: onOpenDeptReport,
      core: undefined,
      finance: undefined,
    };
    // The universal handler goes first, then the one for the report's group, then `onOpenReport`.
    // Core and finance have none of their own and fall through to the last. With no handler given,
    // a click does nothing.
    (onOpenUniversalReport ?? byGroup[report.cat] ?? onOpenReport)?.(report);
  };

  return (
    <div className="rc-centre">
      <header className="rc-head">
        <div>
          <Title order={2}>Report Center</Title>
          <Text size="sm" c="gray.7">
            {reports.length} reports available
          </Text>
        </div>
        <SearchBox
          value={filters.searchQuery}
          onChange={searchQuery => change({ searchQuery })}
          placeholder="Search reports..."
        />
      </header>
      <ViewTabs
        label="Kind of report"
        value={filters.activeCat}
        onChange={activeCat => change({ activeCat })}
        options={[
          { value: 'all', label: 'All', count: reports.length },
          ...REPORT_CATEGORY_ORDER.map(key => ({
            value: key,
            label: REPORT_GROUPS[key].label,
            count: count(key),
          })),
        ]}
      />
      {isUnknown && (
        <LoadFailed
          error={own.error}
          what="The departments could not be loaded, so their reports are missing below."
          onRetry={own.reload}
          busy={own.loading}
        />
      )}
      <Below of={[own]}>
        <div className="rc-centre">
          <DepartmentChips
            departments={departments}
            active={filters.activeDept}
            onChange={activeDept => change({ activeDept })}
          />
          {groups.length === 0 && <EmptyState title="No reports match your search" size="small" />}
          {groups.map(({ key, label, colour, reports: shown }) => (
            <section key={key} aria-label={label}>
              <Title order={3} className="rc-group" style={{ '--rc-colour': colour } as CSSProperties}>
                {label} ({shown.length})
              </Title>
              <div className="rc-reports">
                {shown.map(report => (
                  <ReportCard key={report.id} report={report} onOpen={() => open(report)} />
                ))}
              </div>
            </section>
          ))}
        </div>
      </Below>
    </div>
  );
}

/**
 * The cast is needed because the type of React's styles does not know custom properties.
 */
const colourOf = (colour: string) => ({ '--rc-colour': colour }) as CSSProperties;

interface DepartmentChipsProps {
  departments: readonly string[];
  active: string;
  onChange: (department: string) => void;
}

function DepartmentChips({ departments, active, onChange }: DepartmentChipsProps) {
  // Starts unfolded when the chosen department would be hidden: places count from 0, so the sixth
  // has place 5 and is the first beyond the fold. "all" is not in the list, gives -1 and leaves it
  // folded. This is decided once, at mount; afterwards the button rules.
  const [isWhole, setWhole] = useState(() => departments.indexOf(active) >= FEW);
  // Has to stay below the hook, which React needs to meet at every render.
  if (departments.length === 0) return null;
  // The "All Depts" chip comes on top of these and is not counted: eight departments show six
  // chips and "+3 More".
  const shown = isWhole ? departments : departments.slice(0, FEW);
  const chips = [
    { key: 'all', label: 'All Depts', colour: '#7C3AED' },
    ...shown.map(key => ({ key, label: reportDepartmentLabel(key), colour: departmentHeading(key).colour })),
  ];
  return (
    <Group className="rc-chips" gap={6} role="group" aria-label="Department">
      {chips.map(({ key, label, colour }) => (
        <UnstyledButton
          key={key}
          aria-pressed={key === active}
          style={colourOf(colour)}
          onClick={() => onChange(key)}
        >
          {label}
        </UnstyledButton>
      ))}
      {departments.length > FEW && (
        <Button variant="subtle" size="compact-sm" onClick={() => setWhole(!isWhole)}>
          {isWhole ? 'Show Less' : `+${departments.length - FEW} More`}
        </Button>
      )}
    </Group>
  );
}

interface ReportCardProps {
  report: ReportDefinition;
  onOpen: () => void;
}

/** One report of the list. */
export function ReportCard({ report, onOpen }: ReportCardProps) {
  // A report without a department gets neither dot nor department tag. One with a key that the
  // catalogue does not list still gets its tag, but no dot; `Object.hasOwn` keeps inherited names
  // such as "constructor" from passing as departments.
  const { title, desc, frequency, governmentForm, confidential, dept = '' } = report;
  return (
    <UnstyledButton className="rc-report" onClick={onOpen}>
      <span className="rc-title">
        {Object.hasOwn(REPORT_DEPARTMENTS, dept) && (
          <i style={{ background: departmentHeading(dept).colour }} aria-hidden />
        )}
        {title}
      </span>
      {desc && <span className="rc-desc">{desc}</span>}
      <span className="rc-tags">
        {frequency && <Tag color="neutral">{capitalised(frequency)}</Tag>}
        {governmentForm && <Tag color="neutral">Gov Form</Tag>}
        {confidential && <Tag color="warning">Confidential</Tag>}
        {dept && <Tag color="neutral">{reportDepartmentLabel(dept)}</Tag>}
      </span>
    </UnstyledButton>
  );
}
