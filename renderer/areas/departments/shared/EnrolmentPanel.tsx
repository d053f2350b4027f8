import { Button } from '@mantine/core';
import type { ReactNode } from 'react';
import { PatientFormsBar } from '#areas/forms/shared/PatientFormsBar';
import { usePatientAllergies } from '#areas/patients/shared/usePatientAllergies';
import { useWholePatient } from '#areas/patients/shared/useWholePatient';
import { formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { LeavesNothing } from '#ui/dialogs/keptTyping';
import { SidePanel } from '#ui/page/SidePanel';
import { BelowHead } from '#ui/people/BelowHead';
import { IdentityLine } from '#ui/people/IdentityLine';
import { PatientBar } from '#ui/people/PatientBar';
import { patientName } from '#ui/people/patientFacts';
import { patientDeath } from '#ui/people/patientIdentity';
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
  /** Chooses that part: above its forms, which come later, or it would be pushed away by each choice. */
  tabs?: ReactNode;
  /** Another facility's patient: whatever asks this facility of them, or writes to it, stays away. */
  support?: boolean;
  /** What is done with the patient here; `reload` brings the enrolment up to date after a change. */
  children: (enrolment: Enrolment, reload: () => Promise<void>) => ReactNode;
}

/** An enrolled patient: who it is, the department's forms, and what the screen around it works on. */
export function EnrolmentPanel(props: EnrolmentPanelProps) {
  const { departmentId, enrolmentId, onClose, tab, support = false, children } = props;
  const enrolment = useLoaded({
    choice: [departmentId, enrolmentId],
    load: signal => departmentWorkspaceService.getEnrolment(departmentId, enrolmentId, signal),
    changes: ['enrolments'],
  });
  const { data } = enrolment;
  const Head = support ? SupportHeader : EnrolmentHeader;
  const head = data && <Head enrolment={data} onOpenPatient={props.onOpenPatient} />;
  return (
    <SidePanel title={data ? patientName(data) : 'Patient'} head={head} onClose={onClose}>
      <Loaded from={enrolment} failed="This patient could not be loaded.">
        {found => (
          <LeavesNothing value={found.confidential}>
            <BelowHead patientId={support ? '' : found.patientId}>
              {props.tabs}
              {found.patientId && !support && (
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
            </BelowHead>
          </LeavesNothing>
        )}
      </Loaded>
    </SidePanel>
  );
}

interface EnrolmentHeaderProps extends Pick<EnrolmentPanelProps, 'onOpenPatient'> {
  enrolment: Enrolment;
}

function EnrolmentFacts({ of }: { of: Enrolment }) {
  const { deptRegNo, status, enrolledAt, admission, assignedOfficerName } = of;
  const facts = [
    deptRegNo,
    ENROLMENT_STATUSES.label(status),
    enrolledAt && `enrolled ${formatDay(enrolledAt)}`,
  ].filter(Boolean);
  return (
    <span>
      {admission && (
        <>
          <Tag color="blue">In {bedText(admission)}</Tag>{' '}
        </>
      )}
      {facts.join(' · ')}
      {assignedOfficerName && (
        <>
          {'\u00a0· '}
          case officer <b>{assignedOfficerName}</b>
        </>
      )}
    </span>
  );
}

/** From the enrolment alone: this facility's records know nothing of another's patient. */
function SupportHeader({ enrolment }: EnrolmentHeaderProps) {
  const death = patientDeath(enrolment);
  return (
    <header className="pt-bar" data-deceased={death ? true : undefined}>
      <div className="pt-who">
        <h1>
          {patientName(enrolment)} {death && <span className="pt-death">{death}</span>}
        </h1>
        <p>
          <IdentityLine of={enrolment} after="allergies not shown here" />
        </p>
      </div>
      <p className="de-facts">
        <EnrolmentFacts of={enrolment} />
      </p>
    </header>
  );
}

/** Whose enrolment it is, with what a department knows of it. */
export function EnrolmentHeader({ enrolment, onOpenPatient }: EnrolmentHeaderProps) {
  const { patientId, displayName, firstName, lastName, mrn, riskLevel } = enrolment;
  const known = { _id: patientId, name: displayName, firstName, lastName, mrn };
  const { gender, dateOfBirth, isDeceased } = enrolment;
  const patient = useWholePatient({ ...known, gender, dateOfBirth, isDeceased });
  // By the clinic's own factors: "Low risk" beside a dangerous result would calm whoever reads it.
  const isAtRisk = riskLevel && riskLevel !== 'low';
  return (
    <PatientBar
      patient={patient}
      {...usePatientAllergies(patient)}
      badge={isAtRisk && <Tag color={RISK_LEVELS.color(riskLevel)}>{RISK_LEVELS.label(riskLevel)} risk</Tag>}
      actions={
        onOpenPatient &&
        patientId && (
          <Button
            variant="subtle"
            size="compact-sm"
            onClick={() => onOpenPatient({ ...known, id: patientId, name: patientName(patient) })}
          >
            View full profile →
          </Button>
        )
      }
    >
      <p className="de-facts">
        <EnrolmentFacts of={enrolment} />
      </p>
    </PatientBar>
  );
}
