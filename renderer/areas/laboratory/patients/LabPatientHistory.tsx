/*
 * Lists the patients of a chosen period and shows beside them the visits, notes and bills of the
 * one who is picked. loadPatients joins the laboratory's own requests with outside orders, and
 * historyRules groups them into people. Picking a row mounts PatientVisits, which merges in
 * earlier requests and then asks for the results of the merged list; the visits and the notes are
 * both drawn from these two. A VisitCard only reports clicks: editing, deleting and the report are
 * state and actions of PatientVisits.
 */
import { Button, Select, Textarea } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { counted } from '#core/display/counts';
import { filterByFacility, getLaboratoryScope } from '#core/session/requestScope';
import { getFacilityId } from '#core/session/sessionStore';
import { ActionError } from '#ui/data/ActionError';
import { Below } from '#ui/data/Below';
import { Loaded, LoadFailed } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useAction } from '#ui/data/useAction';
import { areAllThere, useAllMixed } from '#ui/data/useAllThere';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { Timeline } from '#ui/page/Timeline';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { PatientLine } from '#ui/people/PatientBar';
import type { ScreenProps } from '#ui/shell/screen';
import { patientColumn } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import { searchRows } from '#ui/table/registerRules';
import { ShortPager } from '#ui/table/ShortPager';
import type { Column } from '#ui/table/tableRules';
import { usePageOf } from '#ui/table/usePageOf';
import { NewLabOrder } from '../orders/NewLabOrder';
import { UnclearPatients } from '../orders/UnclearPatients';
import type { LabOrder } from '../services/labOrder';
import type { LabReport } from '../services/labReport';
import { labRequestsService } from '../services/labRequestsService';
import { LabReportView } from '../shared/report/LabReportView';
import { labPatient } from '../shared/requests/labIdentity';
import { LAB_PERIODS, timeRangeOf } from '../shared/requests/labPeriods';
import { MissingParts } from '../shared/requests/MissingParts';
import { namesFor } from '../shared/requests/namesFor';
import { readPages } from '../shared/requests/readPages';
import { LAB_PRIORITIES, priorityOf } from '../shared/requests/turnaround';
import { BillCards } from './BillCards';
import {
  buildClinicalNotes,
  type HistoryPatient,
  type HistoryRow,
  historyRows,
  patientsIn,
  toHistoryRow,
  withEarlier,
} from './historyRules';
import { usePersonDetails } from './usePersonDetails';
import { useVisitResults } from './useVisitResults';
import { VisitCard } from './VisitCard';
import './patients.css';

/**
 * The list, the figures and the earlier requests of a patient all name these same topics, so that
 * a change to one of them concerns the three alike.
 */
const CHANGES = ['lab-requests', 'lab-results'];

/**
 * Reads the pages of both sources at once and turns them into patients. The period narrows only
 * the laboratory's own requests; outside orders are asked for without a time range.
 */
async function loadPatients(period: string, signal: AbortSignal) {
  const scope = getLaboratoryScope();
  const timeRange = timeRangeOf(period);
  // Only the outside orders may fail without harm: their catch gives undefined, which ends up in
  // `missing` and is told above the list. If the own requests fail, the whole load fails, since a
  // list without them would look like a quiet month.
  const [own, external] = await Promise.all([
    readPages<LabOrder>((page, limit) =>
      labRequestsService.getAll({ limit, page, timeRange, ...scope }, signal),
    ),
    readPages<LabOrder>((page, limit) =>
      labRequestsService.getPendingExternalOrders({ limit, page, ...scope }, signal),
    ).catch(() => undefined),
  ]);
  const orders = external?.rows ?? [];
  // One lookup of test names serves both sources, so it has to come before the rows are built,
  // which put the names into their labels.
  const names = await namesFor([...own.rows, ...orders]);
  // Outside orders are not put through this filter; they depend on the scope sent with their
  // request alone.
  const requests = filterByFacility<LabOrder>(own.rows, getFacilityId());
  return {
    rows: patientsIn(historyRows(requests, orders, names)),
    missing: external ? [] : ['orders of outside providers'],
  };
}

const columns: Column<HistoryPatient>[] = [
  patientColumn(patient => ({ ...labPatient(patient.latest), patientName: patient.name }), { id: 'name' }),
  { id: 'visits', title: 'Requests', value: patient => patient.rows.length, width: 84 },
];

/** The people from whom the laboratory had requests, each with visits, notes and bills. */
export function LabPatientHistory(_: ScreenProps) {
  // Kept under a name of its own, while the search below is plain state and is gone when the
  // screen is left.
  const [period, setPeriod] = useKept('laboratory patients period', 'month');
  const [search, setSearch] = useState('');
  const [chosen, setChosen] = useState<HistoryPatient>();
  const [isOrdering, setOrdering] = useState(false);
  const patients = useLoaded({
    choice: [period],
    load: signal => loadPatients(period, signal),
    changes: CHANGES,
  });
  const statistics = useLoaded({
    choice: [period],
    load: signal => labRequestsService.getStatistics({ timeRange: timeRangeOf(period) }, signal),
    changes: CHANGES,
  });
  // Name and number are searched as one text, so either finds the patient. Before the first load
  // there are no rows, and the search runs over an empty list.
  const shown = useMemo(
    () => searchRows(patients.data?.rows ?? [], search, ({ name, number }) => `${name} ${number}`),
    [patients.data, search],
  );
  // The id finds the patient again after each load, so that the panel gets fresh rows. Where the
  // list no longer has them, for instance after the period was changed, the copy from the click
  // stays open instead of the panel falling back to "Choose a patient".
  const patient = chosen && (patients.data?.rows.find(({ id }) => id === chosen.id) ?? chosen);
  // The figures load apart from the list, and until they are there the header simply has no detail
  // line.
  const figures = statistics.data;
  return (
    <>
      <PageHeader
        title="Patients"
        detail={
          figures &&
          `${counted(figures.total, 'request')}${
            figures.repeatedChange === undefined ? '' : ` · repeated tests ${figures.repeatedChange}%`
          }`
        }
      >
        <Select
          aria-label="Period"
          w={160}
          allowDeselect={false}
          data={LAB_PERIODS}
          value={period}
          onChange={value => value && setPeriod(value)}
        />
        <Button leftSection={<IconPlus size={16} />} onClick={() => setOrdering(true)}>
          New order
        </Button>
      </PageHeader>
      <MissingParts of={patients.data?.missing ?? []} />
      <UnclearPatients />
      <div className="lab-patients">
        <PageCard flush>
          <Toolbar>
            <SearchBox value={search} onChange={setSearch} placeholder="Name or number" />
          </Toolbar>
          <Loaded
            from={patients}
            failed="The patients could not be loaded."
            isEmpty={({ rows }) => rows.length === 0}
            empty="Nobody in this period"
          >
            {() => (
              <DataTable
                label="Patients"
                rows={shown}
                columns={columns}
                people
                openLabel=""
                openKey={patient?.id}
                onOpen={setChosen}
                filtered={search !== ''}
                onClearFilters={() => setSearch('')}
              />
            )}
          </Loaded>
        </PageCard>
        {patient ? (
          <PatientVisits key={patient.id} patient={patient} />
        ) : (
          <PageCard>
            <EmptyState
              type="patients"
              title="Choose a patient"
              description="Visits, notes and bills appear here."
            />
          </PageCard>
        )}
      </div>
      {isOrdering && <NewLabOrder onClose={() => setOrdering(false)} />}
    </>
  );
}

type Tab = 'visits' | 'notes' | 'bills';
/**
 * Keyed by the type of a ClinicalNote, so a new type there needs its title here.
 */
const NOTE_TYPES = { clinical: 'Clinical', lab: 'Laboratory', interpretation: 'Interpretation' };

/**
 * Mounted with the patient's id as key: another patient gets a new instance, so that an open tab,
 * edit dialog or report does not carry over from the one before.
 */
function PatientVisits({ patient }: { patient: HistoryPatient }) {
  const [tab, setTab] = useState<Tab>('visits');
  const [edited, setEdited] = useState<HistoryRow>();
  const [report, setReport] = useState<LabReport>();
  const prompt = usePrompt();
  // It is empty where the newest request names no patient id, for the patient may be known only by
  // number, or by name and birth date. Nothing earlier is asked for then, and the visits are just
  // the rows of the period.
  const { patientId } = patient.latest;
  // The period chose the patient; what is known of them reaches further back.
  const all = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    load: async signal => {
      // At most 100 requests are asked for. They are all marked as the laboratory's own; outside
      // orders come in through the rows of the period.
      const found = await labRequestsService.getByPatient(patientId, { limit: 100 }, signal);
      const names = await namesFor(found);
      return found.map(request => toHistoryRow(request, false, names));
    },
    changes: CHANGES,
  });
  const { details, whose } = usePersonDetails(patient.latest.id, patient.latest);
  // Memoised because a new array on each render would hand useVisitResults and the pager a
  // different list each time. Until the earlier requests arrive it holds the rows of the period.
  const visits = useMemo(() => withEarlier(patient.rows, all.data ?? []), [patient.rows, all.data]);
  // The answer is a map by visit id: a report, null where it could not be loaded, and no entry
  // where there is none so far.
  const results = useVisitResults(patient.id, visits);
  // A request is as high as its results, and "Delete record" of the next one stands below them.
  const areWhole = useAllMixed(all, { ...results, data: results.former ? undefined : results.data });
  // Six visits make a page, but the results and the notes are taken from all visits, not only from
  // the page shown.
  const page = usePageOf(visits, 6);
  // The earlier requests are read again after a deletion: withEarlier takes over every row of
  // `all`, so an old copy would keep the deleted record among the visits.
  const remove = useAction((id: string) => labRequestsService.delete(id), {
    reload: all,
    done: 'Record deleted',
  });
  // Fetches the report anew instead of taking it from the results, so the button also works for a
  // visit whose results did not load. Setting the report is what opens LabReportView.
  const open = useAction(async (id: string) => setReport(await labRequestsService.getReport(id)), {
    done: false,
    failed: 'Could not load the report. Please try again.',
  });
  // The question names the patient and the tests, because the cards of one patient look much
  // alike. Anything but a yes leaves the record untouched.
  const askToDelete = async ({ id, testLabel }: HistoryRow) => {
    const isSure = await prompt.confirm({
      title: 'Delete this record?',
      message: `${patient.name} · ${testLabel}. Nobody can bring it back.`,
      confirmLabel: 'Delete record',
      cancelLabel: 'Keep record',
      danger: true,
    });
    if (isSure) await remove.run(id);
  };
  // Worked out whichever tab is open, since the tab itself shows their number. Without results the
  // empty map still gives the notes written on the requests.
  const notes = buildClinicalNotes(visits, results.data ?? new Map());
  // Some are written with the results.
  const areNotesKnown = areWhole && areAllThere(results);
  // A null stands for a report that could not be loaded. The other notes are still shown, under a
  // line saying what is missing, but the tab gives no count, because a number would pass for the
  // complete one.
  const areSomeMissing = [...(results.data?.values() ?? [])].includes(null);

  return (
    <PageCard title={<PatientLine {...whose} />}>
      <Below of={[details, all]}>
        <ViewTabs
          label="Of this patient"
          value={tab}
          onChange={setTab}
          options={[
            { value: 'visits', label: 'Visits', count: visits.length },
            {
              value: 'notes',
              label: 'Clinical notes',
              count: areNotesKnown && !areSomeMissing ? notes.length : undefined,
            },
            { value: 'bills', label: 'Bills' },
          ]}
        />
        <ActionError of={remove} />
        <ActionError of={open} />
        {all.error !== null && !all.data && (
          <LoadFailed
            error={all.error}
            what="Requests from before the chosen period could not be loaded."
            onRetry={all.reload}
          />
        )}
        {tab === 'visits' && !areWhole && <SkeletonRows />}
        {tab === 'visits' && areWhole && (
          <>
            {page.shown.map(visit => (
              <VisitCard
                key={visit.id}
                visit={visit}
                report={results.data?.get(visit.id)}
                loading={results.loading || results.refreshing}
                fetching={open.running?.[0] === visit.id}
                onEdit={() => setEdited(visit)}
                onDelete={() => void askToDelete(visit)}
                onReport={() => open.run(visit.id)}
              />
            ))}
            <ShortPager {...page} label="Visits" />
          </>
        )}
        {tab === 'notes' && !areNotesKnown && <SkeletonRows />}
        {tab === 'notes' && areNotesKnown && (
          <div className="lab-notes">
            <MissingParts of={areSomeMissing ? ['notes that were written with some results'] : []} />
            <Timeline
              empty={areSomeMissing ? 'No other notes' : 'Nothing was written about these requests.'}
              events={notes.map(note => ({
                id: note.id,
                title: NOTE_TYPES[note.type],
                at: note.date,
                who: note.doctor === '—' ? undefined : note.doctor,
                detail: note.testLabel,
                note: note.text,
              }))}
            />
          </div>
        )}
        {tab === 'bills' && <BillCards patientId={patientId} />}
      </Below>
      {edited && <EditRequestDialog request={edited} onClose={() => setEdited(undefined)} />}
      {report && <LabReportView report={report} atOnce="save" onClose={() => setReport(undefined)} />}
    </PageCard>
  );
}

/**
 * Changes the priority and the notes of one request. It is mounted only while a visit is being
 * edited, so the draft starts afresh with each opening.
 */
function EditRequestDialog({ request, onClose }: { request: HistoryRow; onClose: () => void }) {
  // Both the first values and those read meanwhile go through here, so that like is compared with
  // like. Where a request has no notes, the field starts with the clinical indication.
  const formOf = (of: LabOrder) => ({
    priority: priorityOf(of) as string,
    notes: of.notes || of.clinicalIndication,
  });
  // While the dialog is open the request may change elsewhere, so `meanwhile` can read its present
  // state in the same form as `first`.
  const draft = useDraft({
    first: formOf(request),
    meanwhile: { read: async () => formOf(await labRequestsService.getById(request.id)), onlyClashes: true },
    // Sends only what differs from `before`. A request with the indication "Fever" and no notes
    // opens with "Fever" in the field; if just the priority is changed, only the priority is sent,
    // and the indication is not copied into the notes.
    save: ({ priority, notes }, before = formOf(request)) =>
      labRequestsService.update(request.id, {
        ...(priority !== before.priority && { priority }),
        ...(notes !== before.notes && { notes }),
      }),
    done: 'Request changed',
    onDone: onClose,
  });
  return (
    <FormDialog
      title="Edit request"
      sub={`${request.patientLabel} · ${request.testLabel}`}
      draft={draft}
      submit="Save changes"
      onClose={onClose}
    >
      <Select
        label="Priority"
        allowDeselect={false}
        data={LAB_PRIORITIES.options}
        mb="sm"
        {...draft.field('priority')}
      />
      <Textarea label="Notes" rows={3} {...draft.field('notes')} />
    </FormDialog>
  );
}
