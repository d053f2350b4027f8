import { PatientFormsBar, type PatientFormsBarProps } from './PatientFormsBar';

interface ReferralFormsProps extends Pick<PatientFormsBarProps, 'patientId' | 'patient' | 'departmentId'> {
  referralId: string;
}

/** What a department fills in when it decides about somebody who was referred to it; once for each referral. */
export const ReferralForms = ({ referralId, ...props }: ReferralFormsProps) => (
  <PatientFormsBar
    {...props}
    touchpoint="referral.triage"
    title="Referral forms"
    encounterId={referralId}
    encounterType="REFERRAL"
  />
);
