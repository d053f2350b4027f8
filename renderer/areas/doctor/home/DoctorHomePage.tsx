import { Button } from '@mantine/core';
import { IconCalendar, IconClock } from '@tabler/icons-react';
import { useCallback, useEffect, useMemo, useState } from 'react';
import { useHasWards } from '#areas/frontdesk/shared/useHasWards';
import { DischargeDialog } from '#areas/inpatient/shared/inpatientDialogs';
import { visitLink } from '#areas/patients/shared/presentVisit';
import { usePresentVisit } from '#areas/patients/shared/usePresentVisit';
import { OnCallNote } from '#areas/staff/shared/OnCallNote';
import { asText, type Fields, idOf } from '#core/kit/answers';
import { formatDay, isToday } from '#core/kit/dates';
import { PageHeader } from '#ui/page/PageHeader';
import type { ScreenProps } from '#ui/shell/screen';
import { useNextRosterShift } from '../calendar/useNextRosterShift';
import { NewOrderButton } from '../orders/NewOrderButton';
import type { ConsultationRequest } from '../services/consultationRequestsService';
import type { DoctorPatient } from '../services/worklistRow';
import { ConsultationDetail } from '../shared/consultations';
import { PrescriptionComposer } from '../shared/orderDialogs';
import { CriticalResultsCard } from './CriticalResultsCard';
import { ConsultationsCard, ReferralsCard, ScheduleCard, TasksCard } from './DayCards';
import { CriticalPatientsCard, DoctorFigures, RiskCard, WeekCard } from './FigureCards';
import { fetchOrderingLists } from './fetchOrderingLists';
import { greetingOf, offersDischarge, todayInWords } from './homeRules';
import { IdentifyPatientDialog } from './IdentifyPatientDialog';
import { useDoctorHome } from './useDoctorHome';
import { WorklistCard } from './WorklistCard';
import './home.css';

/** What is prescribed from the list belongs to the visit of now, as it does from the patient's page. */
function PrescribeFor({ row, onClose }: { row: DoctorPatient; onClose: () => void }) {
  const patient = useMemo(() => ({ ...row }), [row]);
  const link = visitLink(usePresentVisit(idOf(row), patient));
  return <PrescriptionComposer patient={patient} visitLink={link} onClose={onClose} />;
}

/** By itself: the roster and the clock are followed without drawing the whole day anew. */
function NextShift({ when, onOpen }: { when: boolean; onOpen: () => void }) {
  const shift = useNextRosterShift(when);
  if (!shift) return null;
  return (
    <Button variant="subtle" color="gray" leftSection={<IconClock size={16} />} onClick={onOpen}>
      {shift.live ? 'On shift' : 'Next shift'}: {shift.label},{' '}
      {isToday(shift.start) ? '' : `${formatDay(shift.start)} `}
      {shift.hours.join(' to ')}
    </Button>
  );
}

/** The doctor's day at a glance: where every doctor begins. */
export function DoctorHomePage({ user, onNavigate }: ScreenProps) {
  const doctorId = idOf(user);
  const home = useDoctorHome(doctorId, asText(user.userId) || undefined);
  const showIpd = useHasWards();
  const [identifying, identify] = useState<DoctorPatient>();
  const [prescribing, prescribe] = useState<DoctorPatient>();
  const [leaving, discharge] = useState<DoctorPatient>();
  const [consultation, openConsultation] = useState<ConsultationRequest>();
  const isQuiet = Boolean(home.risk.data || home.risk.error);
  useEffect(() => {
    if (isQuiet) void fetchOrderingLists().catch(() => {});
  }, [isQuiet]);
  const open = useCallback((patient: Fields) => onNavigate('patientDetails', patient), [onNavigate]);
  const openRow = useCallback((row: DoctorPatient) => open({ ...row }), [open]);

  if (prescribing) return <PrescribeFor row={prescribing} onClose={() => prescribe(undefined)} />;
  return (
    <>
      <PageHeader
        title={greetingOf(user)}
        detail={
          <>
            {todayInWords()}
            {!home.worklist.loading && <OnCallNote user={user} />}
          </>
        }
      >
        <NextShift when={!home.worklist.loading} onOpen={() => onNavigate('myShifts')} />
        <Button
          variant="default"
          leftSection={<IconCalendar size={16} />}
          onClick={() => onNavigate('calendar')}
        >
          Calendar
        </Button>
        <NewOrderButton onNavigate={onNavigate} />
      </PageHeader>
      <DoctorFigures home={home} showIpd={showIpd} />
      <div className="dr-home">
        <aside className="dr-column" aria-label="What needs attention">
          <CriticalResultsCard
            home={home}
            onOpenPatient={({ patientId, patientName }) => open({ _id: patientId, name: patientName })}
          />
          <CriticalPatientsCard criticalPatients={home.criticalPatients} onOpen={openRow} />
          <TasksCard
            tasks={home.tasks}
            onOpenPatient={({ patientId, patientName }) => open({ _id: patientId, name: patientName })}
            onViewAll={() => onNavigate('tasks')}
          />
          <RiskCard home={home} />
        </aside>
        <div className="dr-column">
          <WorklistCard
            home={home}
            showIpd={showIpd}
            onOpen={openRow}
            actions={row => [
              row.isUnknownPatient && { label: 'Verify', onClick: () => identify(row) },
              row.type !== 'ED' && { label: 'Rx', hint: 'Prescribe', onClick: () => prescribe(row) },
              offersDischarge(row) && { label: 'Discharge', onClick: () => discharge(row) },
            ]}
          />
          <div className="dr-pair">
            <div className="dr-column">
              <ScheduleCard
                schedule={home.schedule}
                onOpen={({ patient }) => open(patient)}
                onViewAll={() => onNavigate('appointments')}
              />
              <ConsultationsCard
                patients={home.patients}
                consultations={home.consultations}
                onOpen={openConsultation}
              />
            </div>
            <div className="dr-column">
              <ReferralsCard
                referrals={home.referrals}
                onOpen={referralId => onNavigate('referrals', { referralId })}
                onViewAll={() => onNavigate('referrals')}
              />
              <WeekCard week={home.week} activity={home.activity} />
            </div>
          </div>
        </div>
      </div>
      {identifying && <IdentifyPatientDialog row={identifying} onClose={() => identify(undefined)} />}
      {leaving && (
        <DischargeDialog
          isClinical
          stay={{
            patient: { ...leaving },
            patientId: leaving._id,
            type: leaving.type,
            admissionId: leaving.admissionId,
            bedNumber: asText(leaving.bed),
            emergencyVisitId: leaving.emergencyVisitId,
            doctorId,
          }}
          onDischarged={() => void home.worklist.reload()}
          onClose={() => discharge(undefined)}
        />
      )}
      {consultation && (
        <ConsultationDetail
          consultation={consultation}
          onOpenPatient={open}
          onClose={() => openConsultation(undefined)}
        />
      )}
    </>
  );
}
