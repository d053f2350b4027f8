import { Button } from '@mantine/core';
import type { ReactNode } from 'react';
import { PatientFormsBar } from '#areas/forms/shared/PatientFormsBar';
import { usePatientAllergies } from '#areas/patients/shared/usePatientAllergies';
import { useWholePatient } from '#areas/patients/shared/useWholePatient';
import { formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { SidePanel } from '#ui/page/SidePanel';
import { PatientBar } from '#ui/people/PatientBar';
import { patientName } from '#ui/people/patientFacts';
import { departmentWorkspaceService } from '../services/departmentWorkspaceService';
import { bedText, type Enrolment } from '../services/enrolment';
import { ENROLMENT_STATUSES, type RecordTab, RISK_LEVELS } from '../vocabulary';
import './enrolment-panel.css';

/** Whom "View full profile" opens. */
export interface EnrolledPatient {
  _id: string;
  id: string;
  name: string;
  firstName: string;
  lastName: string;
  mrn: string;
}

interface EnrolmentPanelProps {
  departmentId: string;
  /** Give it as `key` too: nothing typed for one patient may stay under another's name. */
  enrolmentId: string;
  onClose: () => void;
  /** Without it there is no way to the whole record. */
  onOpenPatient?: (patient: EnrolledPatient) => void;
  /** The part of the record that is open: its forms are offered. */
  tab?: RecordTab;
  /** What is done with the patient here; `reload` brings the enrolment up to date after a change. */
  children: (enrolment: Enrolment, reload: () => Promise<void>) => ReactNode;
}

/** An enrolled patient: who it is, the department's forms, and what the screen around it works on. */
export function EnrolmentPanel(props: EnrolmentPanelProps) {
  const { departmentId, enrolmentId, onClose, tab, children } = props;
  const enrolment = useLoaded({
    choice: [departmentId, enrolmentId],
    load: signal => departmentWorkspaceService.getEnrolment(departmentId, enrolmentId, signal),
    changes: ['enrolments'],
  });
  const { data } = enrolment;
  const head = data && <EnrolmentHeader enrolment={data} onOpenPatient={props.onOpenPatient} />;
  return (
    <SidePanel title={data ? patientName(data) : 'Patient'} head={head} onClose={onClose}>
      <Loaded from={enrolment} failed="This patient could not be loaded.">
        {found => (
          <>
            {found.patientId && (
              <PatientFormsBar
                title="Department forms"
                touchpoint="department.workspace"
                workspaceTab={tab}
                patientId={found.patientId}
                patient={found}
                departmentId={departmentId}
                enrolmentId={found._id}
                encounterId={found._id}
                encounterType="ENROLMENT"
              />
            )}
            {children(found, enrolment.reload)}
          </>
        )}
      </Loaded>
    </SidePanel>
  );
}

interface EnrolmentHeaderProps extends Pick<EnrolmentPanelProps, 'onOpenPatient'> {
  enrolment: Enrolment;
}

/** Whose enrolment it is, with what a department knows of it. */
export function EnrolmentHeader({ enrolment, onOpenPatient }: EnrolmentHeaderProps) {
  const { patientId, displayName, firstName, lastName, mrn, riskLevel, assignedOfficerName } = enrolment;
  const known = { _id: patientId, name: displayName, firstName, lastName, mrn };
  const { gender, dateOfBirth, isDeceased, admission } = enrolment;
  const patient = useWholePatient({ ...known, gender, dateOfBirth, isDeceased });
  const facts = [
    enrolment.deptRegNo,
    ENROLMENT_STATUSES.label(enrolment.status),
    enrolment.enrolledAt && `enrolled ${formatDay(enrolment.enrolledAt)}`,
  ].filter(Boolean);
  return (
    <PatientBar
      patient={patient}
      {...usePatientAllergies(patient)}
      badge={riskLevel && <Tag color={RISK_LEVELS.color(riskLevel)}>{RISK_LEVELS.label(riskLevel)} risk</Tag>}
    >
      <p className="de-facts">
        <span>
          {admission && (
            <>
              <Tag color="blue">In {bedText(admission)}</Tag>{' '}
            </>
          )}
          {facts.join(' · ')}
          {assignedOfficerName && (
            <>
              {' '}
              · case officer <b>{assignedOfficerName}</b>
            </>
          )}
        </span>
        {onOpenPatient && patientId && (
          <Button
            variant="subtle"
            size="compact-sm"
            onClick={() => onOpenPatient({ ...known, id: patientId, name: patientName(patient) })}
          >
            View full profile
          </Button>
        )}
      </p>
    </PatientBar>
  );
}
