/*
 * Picks the editor for the chosen tab of a patient's record and hands it the shared record props.
 * The specialty panel also receives the user and the specialty module, which the other editors are
 * not given.
 */
import { SpecialtyPanel } from '#areas/specialty/shared/SpecialtyPanel';
import type { StoredSessionUser } from '#core/session/sessionStore';
import type { RecordTab } from '../vocabulary';
import { EnrolmentFollowUpTab } from './EnrolmentFollowUpTab';
import { EnrolmentRegistrationTab } from './EnrolmentRegistrationTab';
import { EnrolmentRiskTab } from './EnrolmentRiskTab';
import { EnrolmentTreatmentTab } from './EnrolmentTreatmentTab';
import type { RecordTabProps } from './recordTabs';
import './record.css';

interface EnrolmentRecordProps extends RecordTabProps {
  tab: RecordTab;
  user: StoredSessionUser;
  specialtyModule: string;
}

const EDITORS = {
  registration: EnrolmentRegistrationTab,
  risk: EnrolmentRiskTab,
  treatment: EnrolmentTreatmentTab,
  followup: EnrolmentFollowUpTab,
};

/** One part of an enrolled patient's record; stands in an `EnrolmentPanel`. */
export function EnrolmentRecord({ tab, user, specialtyModule, ...record }: EnrolmentRecordProps) {
  // Has to come before the lookup below, as `EDITORS` holds no entry for 'specialty'.
  if (tab === 'specialty')
    return (
      <SpecialtyPanel
        {...record}
        user={user}
        specialtyModule={specialtyModule}
        onChanged={() => void record.onChanged()}
      />
    );
  const Editor = EDITORS[tab];
  // Keyed by enrolment, so another patient mounts the editor afresh and no half-typed answer or
  // picked officer carries over.
  return <Editor key={record.enrolment._id} {...record} />;
}
