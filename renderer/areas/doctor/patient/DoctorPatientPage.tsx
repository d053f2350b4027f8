/*
 * Shows one patient's chart to a doctor and leads from there to visits, prescriptions, orders,
 * referrals and ward requests. PatientAccess stands around the page, and OpenPatient inside it
 * holds the state. A visit or a prescription takes the place of the chart, while the other forms
 * open as dialogs over it. The row that was opened may ask for a visit or a consultation at once;
 * closing either notes that row in `closed`, which outlives the page, so coming back with the same
 * row shows the chart.
 */
import { Button, Menu } from '@mantine/core';
import { IconChevronDown, IconStethoscope } from '@tabler/icons-react';
import { type ComponentType, useEffect, useState } from 'react';
import { useHasWards } from '#areas/frontdesk/shared/useHasWards';
import { AdmissionRequestModal, TransferRequestModal } from '#areas/inpatient/shared/inpatientDialogs';
import { type ChartPatient, DoctorPatientChart } from '#areas/patients/shared/PatientChart';
import { isPatientDeceased } from '#areas/patients/shared/patientState';
import { visitLink } from '#areas/patients/shared/presentVisit';
import { usePresentVisit } from '#areas/patients/shared/usePresentVisit';
import { useWholePatient } from '#areas/patients/shared/useWholePatient';
import { ReferralComposer } from '#areas/referrals/shared/referralDialogs';
import { SharedRecordsBanner } from '#areas/referrals/shared/SharedRecordsBanner';
import { asText, type Fields, idOf } from '#core/kit/answers';
import { getCurrentUser } from '#core/session/sessionStore';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useLoaded } from '#ui/data/useLoaded';
import { patientName, patientNumber } from '#ui/people/patientFacts';
import type { ScreenProps } from '#ui/shell/screen';
import type { ViewName } from '#ui/shell/views';
import { identityOf } from '../appointments/doctorAppointments';
import type { ConsultationRequest } from '../services/consultationRequestsService';
import { openVisitService } from '../services/outpatientVisitsService';
import {
  ConsultationDetail,
  DepartmentConsultationRequestModal,
  PatientConsultationList,
} from '../shared/consultations';
import { MedicalReportsMenu } from '../shared/MedicalReportsMenu';
import {
  AppointmentSchedulingForm,
  BloodTransfusionRequestModal,
  DiagnosticsOrderModal,
  ImagingOrderModal,
  LabOrderModal,
  type OrderDialogProps,
  type OrderPatient,
  OutpatientVisitForm,
  PrescriptionComposer,
} from '../shared/orderDialogs';
import { PatientAccess } from '../shared/PatientAccess';
import { colleagueOf } from '../visit/colleague';

interface DoctorPatientPageProps extends ScreenProps {
  /**
   * The row that was opened; with `openNewVisit` its visit begins at once, with `consultationId` that request is open, with
   * `appointmentId` they have come for that one.
   */
  patient: Fields;
  backPage: ViewName;
}

/**
 * The label serves as menu text and as React key, so it has to be unique. Each dialog gets the
 * same props, so another kind of order needs only another entry.
 */
const ORDERS: [label: string, Dialog: ComponentType<OrderDialogProps>][] = [
  ['Laboratory tests', LabOrderModal],
  ['Imaging', ImagingOrderModal],
  ['Diagnostics (External)', DiagnosticsOrderModal],
  ['Blood transfusion', BloodTransfusionRequestModal],
];

/** Whose visit or consultation was closed again: whoever comes back from their calendar finds the chart. */
const closed = new WeakSet<Fields>();

/** One patient, and everything that a doctor does for them. */
export const DoctorPatientPage = (props: DoctorPatientPageProps) => (
  <PatientAccess patient={props.patient} onBack={() => props.onNavigate(props.backPage)}>
    <OpenPatient {...props} />
  </PatientAccess>
);

/**
 * `row` is the object that the page was opened with, `patient` the fuller record loaded for it.
 * Whatever concerns `closed` has to use `row`, because a WeakSet knows objects by identity and not
 * by their ids.
 */
function OpenPatient({ patient: row, backPage, onNavigate }: DoctorPatientPageProps) {
  const patient = useWholePatient(row);
  const patientId = idOf(patient);
  // Read only when the component mounts. Later changes go through showPage, so a reloaded patient
  // does not throw the doctor out of a form.
  const [page, showPage] = useState(patient.openNewVisit && !closed.has(row) ? 'visit' : 'chart');
  // The chart does not begin where somebody stood in a long form.
  useEffect(() => {
    // Scrolls up at each change between chart, visit and prescribing; the condition holds for all
    // three.
    if (page) document.querySelector('[data-shell-main]')?.scrollTo(0, 0);
  }, [page]);
  const [consultation, showConsultation] = useState<ConsultationRequest>();
  // A notice may lead to the patient whose page is open already.
  const [opened, setOpened] = useState<Fields>();
  // Runs while rendering, at the first time too, since `opened` is still undefined then. React
  // renders again with the new state before showing anything. Setting `opened` first is what ends
  // the repetition. The consultation starts with nothing but its id.
  if (opened !== row) {
    setOpened(row);
    if (row.consultationId && !closed.has(row)) showConsultation({ _id: asText(row.consultationId) });
  }
  // One state for four forms, so that no two of them can be open together.
  const [request, open] = useState<'admission' | 'transfer' | 'referral' | 'appointment'>();
  // Keeps the whole entry and not just the dialog: React would take a bare function component
  // passed to the setter for an updater and call it.
  const [order, setOrder] = useState<(typeof ORDERS)[number]>();
  const hasWards = useHasWards();
  const present = usePresentVisit(patientId, patient);
  const link = visitLink(present);
  // Read anew for each opening: what was kept at the last one is gone on with. Only the server knows of it; without an
  // answer a new one begins, and a later answer must not take the form away.
  const openVisit = useLoaded({
    choice: [patientId, page === 'visit'],
    when: patientId !== '',
    // A failed request becomes null, just as when no visit is open, so the form can begin and the
    // button offers a new visit.
    load: async signal => (await openVisitService.getOpen(patientId, signal).catch(() => undefined)) ?? null,
    changes: ['visits'],
    every: 0,
  });
  const visit = openVisit.data;
  const who = patient as OrderPatient;
  // Marks the row before showing the chart. Otherwise a row with `openNewVisit` would begin its
  // visit again when the page is next mounted with it.
  const toChart = () => {
    closed.add(row);
    showPage('chart');
  };

  // The form has to wait for the answer, or it would be shown without the draft that may be on the
  // server. These early returns stand after the hooks, which React needs in the same order at
  // every rendering.
  if (page === 'visit' && openVisit.loading) return <SkeletonRows />;
  if (page === 'visit') {
    return (
      <OutpatientVisitForm
        patient={who}
        openVisit={
          visit
            ? {
                id: idOf(visit),
                draft: visit.draft,
                begunBy: colleagueOf(visit, identityOf({ ...getCurrentUser() })),
              }
            : undefined
        }
        appointmentId={asText(row.appointmentId)}
        onClose={toChart}
      />
    );
  }
  // Prescribing and giving up both lead back to the chart, and both mark the row as closed.
  if (page === 'prescribing') {
    return <PrescriptionComposer patient={who} visitLink={link} onPrescribed={toChart} onClose={toChart} />;
  }
  // For a patient who has died the order menu and the visit button disappear, while the chart and
  // the reports remain.
  const isDead = isPatientDeceased(patient);
  const isInpatient = present?.type === 'inpatient';
  // Whoever lies in a ward is rarely seen as an outpatient: the round has its notes and orders.
  const isToBeSeen = !isDead && (!isInpatient || Boolean(visit));
  // Placed in one of two spots: as the main action where a visit is expected, otherwise plainly
  // behind the order menu for an inpatient without an open visit. An open visit is continued even
  // by an inpatient, and the label then says so.
  const visitButton = (
    <Button
      variant={isToBeSeen ? 'filled' : 'default'}
      leftSection={<IconStethoscope size={16} />}
      onClick={() => showPage('visit')}
    >
      {visit ? 'Continue visit' : isInpatient ? 'Outpatient visit' : 'New visit'}
    </Button>
  );
  // With no order chosen the empty list gives undefined, and nothing is rendered below. The
  // capital letter is needed for JSX to treat the variable as a component.
  const [, OrderDialog] = order ?? [];
  return (
    <>
      <SharedRecordsBanner patientId={patientId} patientName={patientName(patient)} />
      <DoctorPatientChart
        patient={patient as ChartPatient}
        onBack={() => onNavigate(backPage)}
        RequestConsultation={DepartmentConsultationRequestModal}
        consultations={<PatientConsultationList patientId={patientId} onViewDetail={showConsultation} />}
        mainAction={isToBeSeen && visitButton}
        actionsFrom={openVisit}
        actions={
          <>
            <MedicalReportsMenu
              patient={patient}
              encounter={present && { _id: present.id }}
              admission={present?.type === 'inpatient' ? { _id: present.id } : null}
            />
            {!isDead && (
              <>
                <Menu position="bottom-end">
                  <Menu.Target>
                    <Button variant="default" rightSection={<IconChevronDown size={14} />}>
                      Order
                    </Button>
                  </Menu.Target>
                  <Menu.Dropdown>
                    <Menu.Item onClick={() => showPage('prescribing')}>Medicines</Menu.Item>
                    {ORDERS.map(entry => (
                      <Menu.Item key={entry[0]} onClick={() => setOrder(entry)}>
                        {entry[0]}
                      </Menu.Item>
                    ))}
                    <Menu.Divider />
                    <Menu.Item onClick={() => open('appointment')}>Appointment</Menu.Item>
                    <Menu.Item onClick={() => open('referral')}>Referral</Menu.Item>
                    {hasWards &&
                      (isInpatient ? (
                        <Menu.Item onClick={() => open('transfer')}>Transfer to another ward</Menu.Item>
                      ) : (
                        <Menu.Item onClick={() => open('admission')}>Admission to a ward</Menu.Item>
                      ))}
                  </Menu.Dropdown>
                </Menu>
                {!isToBeSeen && visitButton}
              </>
            )}
          </>
        }
      />
      {consultation && (
        <ConsultationDetail
          consultation={consultation}
          onClose={() => {
            // Remembers the closing for the next mounting of this row; clearing the state, as the
            // next step does, closes the dialog only for now.
            closed.add(row);
            showConsultation(undefined);
          }}
        />
      )}
      {OrderDialog && <OrderDialog patient={who} visitLink={link} onClose={() => setOrder(undefined)} />}
      {request === 'appointment' && (
        <AppointmentSchedulingForm
          patient={patient}
          doctorId={idOf(getCurrentUser())}
          onClose={() => open(undefined)}
        />
      )}
      {request === 'referral' && (
        <ReferralComposer
          patient={{ id: patientId, name: patientName(patient), mrn: patientNumber(patient) }}
          onClose={() => open(undefined)}
        />
      )}
      {request === 'admission' && <AdmissionRequestModal patient={patient} onClose={() => open(undefined)} />}
      {request === 'transfer' && <TransferRequestModal patient={patient} onClose={() => open(undefined)} />}
    </>
  );
}
