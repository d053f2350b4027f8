/*
 * Draws the workforce panel and, below it, a card for the load of the wards and one for the
 * caseload of doctors. Each card has its own section, asked again every NOW_EVERY milliseconds
 * without the period of the page, since both tell how things stand now. The column lists stand
 * outside the component and read fields under several names through numberOf, as the render
 * functions do.
 */
import { asText, type Fields } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { expectFields } from '../analytics/analyticsRules';
import { WorkforcePanel } from '../analytics/WorkforcePanel';
import { reportsApi } from '../services/reportsApi';
import { AnalyticsCard } from '../shared/AnalyticsCard';
import { AnalyticsStatCell } from '../shared/AnalyticsKpiTile';
import { pickArray } from '../shared/reportFormats';
import { useAnalyticsSection } from '../shared/useAnalyticsSection';
import type { ReportTabProps } from './reportTabProps';
import { NOW_EVERY } from './sections';
import { numberOf } from './trendRows';

/**
 * A right-aligned column of figures, read from the first of the names that holds a number. The
 * first name is also the id of the column, so at least one has to be given and it must differ from
 * the other ids of the table.
 */
const count = (title: string, ...names: string[]): Column<Fields> => ({
  id: names[0]!,
  title,
  // A missing figure becomes undefined and not 0, so that "not told" is kept apart from "none".
  value: row => numberOf(row, ...names) ?? undefined,
  align: 'right',
});

const WARDS: Column<Fields>[] = [
  { id: 'name', title: 'Ward', value: row => asText(row.name ?? row.wardName) },
  count('Patients', 'patients', 'patientCount'),
  {
    ...count('Nurses on shift', 'nurses', 'nurseCount'),
    // Replaces only what is drawn: the value from count() stays the plain number of nurses.
    cell: row => {
      // Only an explicit false counts: a ward whose answer lacks the field goes on to its figures.
      if (row.isRostered === false) return <span className="ra-quiet">no roster</span>;
      const nurses = numberOf(row, 'nurses', 'nurseCount');
      // Needs a nurse count of exactly 0 and at least one patient. With 0 nurses and 12 patients
      // the tag appears; with 0 and 0 the cell shows 0, and an unknown nurse count (null) raises
      // no alarm.
      const isAlone = nurses === 0 && (numberOf(row, 'patients', 'patientCount') ?? 0) > 0;
      return isAlone ? <Tag color="critical">nobody</Tag> : nurses;
    },
  },
  count('Patients a nurse', 'patientsPerNurse', 'ratio'),
];

const DOCTORS: Column<Fields>[] = [
  {
    id: 'name',
    title: 'Doctor',
    value: row => asText(row.name),
    cell: row => (
      <span className="rp-indicator">
        <span>{asText(row.name)}</span>
        <small>{asText(row.specialization)}</small>
      </span>
    ),
  },
  count('Patients', 'activePatients'),
  count('Responsible', 'primaryCount'),
  count('Consulting', 'consultingCount'),
];

/** Who works, and how much each has to carry. */
export function WorkforceTab(_props: ReportTabProps) {
  const staffing = useAnalyticsSection<Fields>({
    sectionKey: 'workforce:staffing',
    every: NOW_EVERY,
    loader: () => reportsApi.getStaffingLoad(),
    read: expectFields,
  });
  // Its key differs from that of the staffing section, which keeps the two answers apart.
  const doctors = useAnalyticsSection<Fields>({
    sectionKey: 'workforce:doctors',
    every: NOW_EVERY,
    loader: async () => {
      const answer = await reportsApi.getDoctorCaseload();
      // A bare list is wrapped under "doctors", so that the card finds its rows by the same name
      // in either shape.
      return Array.isArray(answer) ? { doctors: answer } : answer;
    },
    read: expectFields,
  });
  // Null becomes a dash while 0 stays "0"; 1234 is written "1,234".
  const shown = (value: number | null) => value?.toLocaleString('en') ?? '—';
  return (
    <>
      <WorkforcePanel />
      <div className="ra-grid ra-halves" style={{ marginTop: 16 }}>
        <AnalyticsCard title="Staffing load" time="now" section={staffing} flush>
          {data => (
            <>
              <div className="rp-cells" style={{ padding: '12px 16px' }}>
                <AnalyticsStatCell label="Staff" value={shown(numberOf(data, 'totalStaff', 'total'))} />
                <AnalyticsStatCell label="On duty" value={shown(numberOf(data, 'onDuty', 'activeStaff'))} />
                <AnalyticsStatCell label="On leave" value={shown(numberOf(data, 'onLeave'))} />
                <AnalyticsStatCell
                  label="Patients a nurse"
                  value={shown(numberOf(data, 'patientNurseRatio'))}
                />
              </div>
              <div className="ra-dense">
                <DataTable
                  label="Staffing load"
                  rows={pickArray<Fields>(data, 'wards', 'units')}
                  columns={WARDS}
                  rowKey={row => asText(row.wardId ?? row.name)}
                />
              </div>
            </>
          )}
        </AnalyticsCard>
        <AnalyticsCard
          title="Doctor caseload"
          time="now"
          section={doctors}
          empty={data => pickArray(data, 'doctors', 'data').length === 0}
          emptyText="Nobody is responsible for a patient now."
          flush
        >
          {data => (
            <div className="ra-dense">
              <DataTable
                label="Doctor caseload"
                rows={pickArray<Fields>(data, 'doctors', 'data')}
                columns={DOCTORS}
                rowKey={row => asText(row.doctorId ?? row.name)}
                people
                pageSize={12}
              />
            </div>
          )}
        </AnalyticsCard>
      </div>
    </>
  );
}
