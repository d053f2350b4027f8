import { Button } from '@mantine/core';
import { IconFileText } from '@tabler/icons-react';
import { courseOfConsultation } from '#areas/doctor/services/consultationWords';
import { courseOfVisit } from '#areas/emergency/services/visitCourse';
import { imagingRequestsService } from '#areas/laboratory/services/imagingRequestsService';
import { formatDateTime } from '#core/kit/dates';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import type { Fact } from '#ui/page/FactList';
import { distinctNames } from '../../services/healthLists';
import { imagingName } from '../../shared/cards/ImagingRequestCard';
import { RecordDialog } from '../../shared/cards/RecordDialog';
import { loadLabOrders, testsOfOrder } from '../../shared/orders/labOrders';
import { PatientView } from '../../shared/patientParts';
import { placeOf } from '../../shared/presentVisit';
import { latestVitalsText } from '../clinicalTexts';
import { NoteSectionsView } from '../notes/NoteSectionsView';
import { currentVitals } from '../overview/currentVitals';
import type { PatientChartData } from '../usePatientChart';
import { ofVisit, orderedAtVisit, type VisitRow } from './visitRows';

const NOT_LOADED = 'Could not be loaded';
const notLoaded = ({ data, error }: LoadedState<unknown>) => (error && !data ? NOT_LOADED : '');

/** What was ordered, by name; its line is kept for it while it loads. */
function orderedText<T>(from: LoadedState<T>, namesIn: (data: T) => readonly string[]): string {
  if (from.data === undefined) return from.loading ? '…' : NOT_LOADED;
  return distinctNames(namesIn(from.data)).join(', ') || 'None ordered';
}

/** The tests and pictures that were ordered at a visit. */
function useOrders(patientId: string, { visit, sharedFrom }: VisitRow): Fact[] {
  // Another hospital's orders are not known here.
  const isOwn = !sharedFrom;
  const laboratory = useLoaded({
    choice: [patientId],
    when: isOwn,
    load: signal => loadLabOrders(patientId, signal),
  });
  const imaging = useLoaded({
    choice: [patientId],
    when: isOwn,
    load: signal => imagingRequestsService.getPatientRequests(patientId, signal),
  });
  if (!isOwn) return [];
  const tests = orderedText(laboratory, ({ orders, names }) =>
    orders
      .filter(order => visit.ids.includes(order.encounterId))
      .flatMap(order => testsOfOrder(order, names)),
  );
  return [
    ['Laboratory', laboratory.data?.isPartial ? `${tests}. The laboratory may know of more.` : tests],
    ['Imaging', orderedText(imaging, requests => ofVisit(visit, requests).map(imagingName))],
  ];
}

interface VisitDialogProps {
  row: VisitRow;
  chart: PatientChartData;
  onSummary: () => void;
  onClose: () => void;
}

const KINDS = { IPD: 'Inpatient', OPD: 'Outpatient', ED: 'Emergency' } as const;

/** Everything that the record holds of one visit. */
export function VisitDialog({ row, chart, onSummary, onClose }: VisitDialogProps) {
  const { visit } = row;
  const { medicines, notes } = chart;
  const orders = useOrders(chart.patientId, row);
  const written = ofVisit(visit, notes.data?.rows ?? []);
  const ordered = orderedAtVisit(visit, medicines.data ?? []);
  const medicineNames = [...ordered.map(each => each.medicationName), ...visit.medicines];
  const vitals = latestVitalsText(currentVitals(visit.record));
  const facts: Fact[] = [
    ['Kind', KINDS[visit.type]],
    ['Place', [row.location, visit.department].filter(Boolean).join(', ')],
    ['Ward', placeOf({ ward: visit.ward, bed: visit.bedNumber })],
    ['Clinician', row.clinician],
    ['Reason', row.title],
    ['Diagnosis', row.diagnosis || visit.diagnosis],
    ...courseOfConsultation(visit.record),
    ['Vitals', vitals === 'N/A' ? '' : vitals],
    ['Medicines', distinctNames(medicineNames).join(', ') || notLoaded(medicines)],
    ...orders,
    ...(visit.type === 'ED' ? courseOfVisit(visit.record) : []),
    ['Shared from', row.sharedFrom],
    ['Notes', notLoaded(notes)],
    ...written.map(
      (note, at): Fact => [
        [
          `Note${written.length > 1 ? ` ${at + 1}` : ''}`,
          formatDateTime(note.createdAt, 'short', ''),
          note.authorName,
        ]
          .filter(Boolean)
          .join(' · '),
        <NoteSectionsView key={note._id} text={note.note} />,
      ],
    ),
  ];
  return (
    <RecordDialog
      title={`Visit of ${row.date}${row.time && `, ${row.time}`}`}
      sub={chart.name}
      facts={facts}
      onClose={onClose}
    >
      {visit.type === 'ED' && !row.sharedFrom && (
        <PatientView view="triageHistory" patientId={chart.patientId} visitId={visit._id} />
      )}
      {/* Another hospital's server makes its own. */}
      {visit._id && !row.sharedFrom && (
        <Button mt="md" variant="default" leftSection={<IconFileText size={16} />} onClick={onSummary}>
          Visit summary
        </Button>
      )}
    </RecordDialog>
  );
}
