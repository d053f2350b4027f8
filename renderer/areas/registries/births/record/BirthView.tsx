import { Button } from '@mantine/core';
import { useState } from 'react';
import { activityLogService } from '#areas/facility/services/activityLogService';
import { PatientFormsBar } from '#areas/forms/shared/PatientFormsBar';
import { NicuHistoryCard } from '#areas/inpatient/shared/newborn';
import { babyMark } from '#core/display/babies';
import { getUserDisplayName } from '#core/display/names';
import { asText, type Fields, firstOf, inside } from '#core/kit/answers';
import { byHospitalClock, formatDateTime } from '#core/kit/dates';
import { holdsRole, normalizeUserRoles } from '#core/kit/roles';
import { inWords } from '#core/kit/words';
import { getCurrentUser } from '#core/session/sessionStore';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { Timeline } from '#ui/page/Timeline';
import type { Birth } from '../../services/birth';
import type { BirthRights } from '../../services/birthRights';
import { BirthRegistrationDialog } from '../../shared/BirthRegistrationDialog';
import {
  BACK_DATE_REASONS,
  DELIVERY_MODES,
  NEWBORN_COMPLICATIONS,
  SEXES,
  STILLBIRTH_TYPES,
} from '../../vocabulary';
import type { BirthDesk } from '../birthDesks';
import { apgarText } from '../register/registerRules';
import { BabyDetailsDialog } from './BabyDetailsDialog';
import { loadClinicalSummary } from './clinicalSummary';

interface BirthViewProps {
  desk: BirthDesk;
  birth?: Birth;
  patientId: string;
  name: string;
  bloodGroup: string;
  rights: BirthRights;
  isInUnit: boolean;
}

const grams = (value?: number) => value !== undefined && `${value.toLocaleString('en')} g`;

const lateText = ({ backDateReason, backDateReasonNote, backDateApproverName }: Birth) =>
  backDateReason &&
  [
    backDateReasonNote || BACK_DATE_REASONS.label(backDateReason),
    backDateApproverName && `approved by ${backDateApproverName}`,
  ]
    .filter(Boolean)
    .join(', ');

/** What the register holds of a birth, what the child was seen for since, and who changed it. */
export function BirthView(props: BirthViewProps) {
  const { desk, birth, patientId, name, bloodGroup, rights, isInUnit } = props;
  const [isEditing, setEditing] = useState(false);
  const close = () => setEditing(false);
  // One that waits here has no number yet under which it could be changed.
  const isSent = birth !== undefined && !birth._id.startsWith('local_');
  const mayEdit = isSent && rights.mayEdit(birth);
  const mayCorrect = isSent && !birth.isStillbirth && rights.mayCorrect(birth);
  return (
    <div className="bn-stack">
      <PageCard
        title={birth?.isStillbirth ? 'Stillbirth' : 'Birth'}
        tools={
          (mayEdit || (mayCorrect && patientId)) && (
            <Button size="xs" variant="default" onClick={() => setEditing(true)}>
              {mayEdit ? 'Edit Birth Record' : 'Correct baby details'}
            </Button>
          )
        }
      >
        {birth ? (
          <FactList
            facts={[
              ['Registration', birth.registrationNumber],
              ['Born', birth.bornAt && formatDateTime(byHospitalClock(birth.bornAt))],
              ['Place in the delivery', babyMark(birth.raw)],
              ['Sex', SEXES.label(birth.gender)],
              ['Weight at birth', grams(birth.weightGrams)],
              ['Gestational age', birth.gestationalAgeWeeks && `${birth.gestationalAgeWeeks} weeks`],
              ['Apgar (1 / 5 min)', apgarText(birth)],
              ['Delivery', DELIVERY_MODES.label(birth.deliveryMode)],
              ['Place of birth', birth.placeOfBirth],
              ['Mother', birth.motherName],
              ['Father', birth.fatherName],
              ['Blood group', bloodGroup !== 'Unknown' && bloodGroup],
              ['Attending clinician', birth.clinicianName],
              ['Nurse', birth.nurseName],
              ['Came into the newborn unit for', NEWBORN_COMPLICATIONS.label(birth.nicuReason)],
              ['Kind of stillbirth', STILLBIRTH_TYPES.label(birth.classification)],
              ['Probable cause', birth.isStillbirth && birth.probableCause, true],
              ['Indication for the operation', birth.deliveryIndication, true],
              ['Complications', birth.complications, true],
              ['Registered late', lateText(birth), true],
            ]}
          />
        ) : (
          <p>
            {isInUnit
              ? 'No birth record is linked to this NICU admission.'
              : 'No birth record is registered here for this child.'}
          </p>
        )}
      </PageCard>
      {patientId && (
        <PatientFormsBar touchpoint="patient.chart" patientId={patientId} title="Forms of this child" />
      )}
      {patientId && <NicuHistoryCard patientId={patientId} />}
      {patientId && desk === 'doctor' && <ClinicalSummary patientId={patientId} />}
      {isSent && <ActivityHistory recordId={birth._id} />}
      {isEditing && mayEdit && <BirthRegistrationDialog desk={desk} birth={birth} onClose={close} />}
      {isEditing && !mayEdit && (
        <BabyDetailsDialog
          desk={desk}
          birth={birth}
          patientId={patientId}
          name={name}
          bloodGroup={bloodGroup}
          onClose={close}
        />
      )}
    </div>
  );
}

function ClinicalSummary({ patientId }: { patientId: string }) {
  const summary = useLoaded({
    choice: [patientId],
    load: signal => loadClinicalSummary(patientId, signal),
    changes: ['visits', 'encounters'],
  });
  return (
    <PageCard title="Clinical summary">
      <Loaded from={summary} failed="The clinical summary could not be loaded." isEmpty={() => false}>
        {({ diagnosis, procedure, complaints, history, visits }) => (
          <FactList
            facts={[
              ['Diagnosis', diagnosis || 'Nothing recorded'],
              ['Procedure', procedure || 'Nothing recorded'],
              ['Complaints', complaints || 'Nothing recorded'],
              ['History', history || 'Nothing recorded'],
              ['Last visits', visits.length > 0 && visits.join(' · '), true],
            ]}
          />
        )}
      </Loaded>
    </PageCard>
  );
}

const ACTIVITY_HISTORY_ROLES = ['admin', 'super admin', 'receptionist'];

/** Who did what to a registration; for the office alone. */
function ActivityHistory({ recordId }: { recordId: string }) {
  const user = getCurrentUser() ?? {};
  const mayRead = normalizeUserRoles(user).length === 0 || holdsRole(user, ACTIVITY_HISTORY_ROLES);
  const history = useLoaded({
    choice: [recordId],
    when: mayRead,
    load: async signal => (await activityLogService.getAll({ resourceId: recordId, limit: 20 }, signal)).rows,
    changes: ['births', 'stillbirths'],
  });
  const isHidden = (history.error as { status?: number } | undefined)?.status === 403;
  if (!mayRead || isHidden) return null;
  return (
    <PageCard title="Activity history">
      <Loaded
        from={history}
        failed="The activity history could not be loaded."
        empty="Nothing was changed yet"
      >
        {events => (
          <Timeline
            events={events.map((event: Fields) => ({
              id: asText(firstOf(event._id, event.id)),
              title: asText(event.summary) || inWords(event.action),
              at: asText(event.createdAt),
              who: getUserDisplayName(inside(event.user)),
            }))}
          />
        )}
      </Loaded>
    </PageCard>
  );
}
