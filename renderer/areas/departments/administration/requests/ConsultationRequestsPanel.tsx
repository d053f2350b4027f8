/*
 * Lists consultation requests with tabs by status and filters by department and urgency, either
 * for the whole facility or for one fixed department. Loading depends on the fixed department
 * alone; sortRequests then works out both the tabs and the visible rows from the loaded list and
 * the kept filters. The table leads from a row to answering it, where that is possible, or else to
 * its details.
 */
import { Select } from '@mantine/core';
import {
  type ConsultationRequest,
  consultationRequestsService,
} from '#areas/doctor/services/consultationRequestsService';
import { ConsultationStatus, ConsultationUrgency } from '#areas/doctor/shared/consultations';
import { CONSULTATION_URGENCIES, consultationUrgencyOf } from '#areas/doctor/vocabulary';
import { idOf } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { twoLines } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { type ConsultationTab, canAnswer, sortRequests, specialtyOf } from './consultationRules';
import { requestAge } from './requestAge';

interface ConsultationRequestsPanelProps {
  departments?: readonly { _id?: string; id?: string; name?: string }[];
  /** Without it requests can only be looked at. */
  onReview?: (request: ConsultationRequest) => void;
  /**
   * Required because the row action falls back to it, both when onReview is missing and when the
   * request can no longer be answered.
   */
  onViewDetail: (request: ConsultationRequest) => void;
  /** Shows the requests to this department alone. */
  departmentId?: string;
}

const columns: Column<ConsultationRequest>[] = [
  {
    id: 'patient',
    title: 'Patient',
    // The same fallback stands in value and in cell, so change both together or the table will
    // work with another text than it shows.
    value: row => row.patientName || 'N/A',
    // A routine request gets no mark beside the name, which lets the other urgencies stand out.
    cell: row => (
      <>
        <b>{row.patientName || 'N/A'}</b>{' '}
        {consultationUrgencyOf(row.urgency) !== 'routine' && <ConsultationUrgency of={row.urgency} />}
      </>
    ),
  },
  {
    id: 'department',
    title: 'Department',
    value: row => row.departmentName || 'Department',
    cell: row => (
      <>
        {row.departmentName || 'Department'} {specialtyOf(row) && <Tag>{specialtyOf(row)?.abbreviation}</Tag>}
      </>
    ),
  },
  { id: 'diagnosis', title: 'Provisional diagnosis', value: row => row.provisionalDiagnosis, whole: true },
  {
    id: 'requested',
    title: 'Requested',
    // The column's value is the moment itself, while the cell shows its age in words with the
    // doctor below. A missing createdAt turns into an Invalid Date, not into the current time.
    value: row => new Date(row.createdAt ?? ''),
    cell: twoLines(
      row => requestAge(row.createdAt),
      row => row.requestingDoctorName || 'Doctor',
    ),
  },
  {
    id: 'status',
    title: 'Status',
    value: row => row.status,
    cell: row => <ConsultationStatus of={row.status} />,
  },
];

/**
 * An emergency counts as urgent only while it can still be answered. The table uses this one rule
 * for both critical and first, so the marked rows and the leading rows are the same.
 */
const isUrgent = (row: ConsultationRequest) =>
  canAnswer(row) && consultationUrgencyOf(row.urgency) === 'emergency';
/**
 * Sorting an empty list yields the real tabs with their labels and order, so this stand-by row
 * cannot drift from what sortRequests returns. The counts are blanked because nothing has been
 * counted yet.
 */
const TABS_TO_COME = sortRequests([], { departmentId: '', urgency: '', tab: 'all' }).tabs.map(
  ({ value, label }) => ({ value, label, count: undefined }),
);
const URGENCIES = Object.entries(CONSULTATION_URGENCIES).map(([value, { label }]) => ({ value, label }));

/** What doctors ask the facility's departments for, and how far each has come. */
export function ConsultationRequestsPanel(props: ConsultationRequestsPanelProps) {
  const { departments = [], onReview, onViewDetail, departmentId } = props;
  // The department is part of the key, so the filters of one department do not spill into another:
  // "d1" keeps its tab under "consultations d1 tab", the facility-wide panel under "consultations
  // all tab". The table takes the same key as its name.
  const kept = `consultations ${departmentId ?? 'all'}`;
  const [chosen, setChosen] = useKept(`${kept} department`, '');
  const [urgency, setUrgency] = useKept(`${kept} urgency`, '');
  const [tab, setTab] = useKept<ConsultationTab>(`${kept} tab`, 'all');
  // Urgency, tab and chosen department are left out of the choice because they only narrow rows
  // that are already here; changing them needs no new request.
  const requests = useLoaded({
    choice: [departmentId],
    load: signal =>
      departmentId
        ? consultationRequestsService.getByDepartment(departmentId, undefined, signal)
        : consultationRequestsService.getEverything(undefined, signal),
    changes: ['consultation-requests'],
  });
  // A department given from outside overrides the chosen one, and its select is not shown then.
  const filters = { departmentId: departmentId ?? chosen, urgency, tab };
  const { tabs, rows } = sortRequests(requests.data ?? [], filters);
  // Looks at chosen and not at filters.departmentId, since a department fixed from outside is
  // nothing the user could clear.
  const isFiltered = urgency !== '' || tab !== 'all' || chosen !== '';
  return (
    <PageCard flush>
      <Toolbar>
        <ViewTabs
          label="Status"
          value={tab}
          onChange={setTab}
          // Where there are none, no tab has a number, and all would move together.
          options={requests.data?.length ? tabs : TABS_TO_COME}
        />
        {!departmentId && (
          <Select
            aria-label="Department"
            placeholder="All Departments"
            data={departments.map(each => ({ value: idOf(each), label: each.name ?? '' }))}
            value={chosen || null}
            onChange={id => setChosen(id ?? '')}
            nothingFoundMessage="No departments found"
            searchable
            clearable
            w={180}
          />
        )}
        <Select
          aria-label="Urgency"
          placeholder="All Urgency"
          data={URGENCIES}
          value={urgency || null}
          onChange={value => setUrgency(value ?? '')}
          clearable
          w={140}
        />
      </Toolbar>
      <Loaded from={requests} failed="The consultation requests could not be loaded.">
        {() => (
          <DataTable
            name={kept}
            label="Consultation requests"
            rows={rows}
            columns={columns}
            pageSize={20}
            critical={isUrgent}
            first={isUrgent}
            next={row =>
              onReview && canAnswer(row)
                ? { label: 'Review & Respond', onClick: () => onReview(row) }
                : { label: 'View Details', onClick: () => onViewDetail(row) }
            }
            filtered={isFiltered}
            onClearFilters={() => {
              // These are the three values isFiltered looks at. If one were not reset, the table
              // would still count as filtered after clearing.
              setChosen('');
              setUrgency('');
              setTab('all');
            }}
            empty={
              <EmptyState
                size="small"
                title="No Consultation Requests Found"
                description="Consultation requests from doctors will appear here."
              />
            }
          />
        )}
      </Loaded>
    </PageCard>
  );
}
