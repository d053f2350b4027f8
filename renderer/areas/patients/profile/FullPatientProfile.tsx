/*
 * Draws the page of one patient: the header with its actions, notices about failed loads, the
 * sidebar, vitals and tabs, and the dialogs opened from them. The outer component gives each
 * patient an instance of its own; the inner one takes its data from a single useProfile result and
 * passes it down. One state names the page's own open dialog, another holds an action drawn by a
 * different area, and a finished discharge leads from the second to the first. Saved edits,
 * assignments and finished actions reload the profile.
 */
import { Alert } from '@mantine/core';
import { useRef, useState } from 'react';
import { isActiveStay } from '#areas/inpatient/services/stay';
import { usePermissions } from '#core/access/accessHooks';
import { asText, type Fields, idOf } from '#core/kit/answers';
import { ageOf } from '#core/kit/dates';
import { eachOnce } from '#core/kit/eachOnce';
import { LoadFailed, Oldness } from '#ui/data/Loaded';
import { tellOutcome } from '#ui/data/tellDone';
import { useAllThere } from '#ui/data/useAllThere';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { Toast } from '#ui/feedback/Toast';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import type { ViewName } from '#ui/shell/views';
import { CareTeamPanel } from '../care-team/CareTeamPanel';
import type { PatientAction } from '../services/patientParts';
import { AssignStaffModal } from '../shared/care-team/AssignStaffModal';
import { offeredActions, PatientView } from '../shared/patientParts';
import { isPatientDeceased } from '../shared/patientState';
import { useBarHeight } from '../shared/record/useBarHeight';
import { confirmAssignStaff } from './assignStaff';
import { EditPatientDialog } from './edit/EditPatientDialog';
import type { EncounterContext } from './encounterId';
import { HealthIdDialog } from './header/HealthIdDialog';
import { ProfileHeader } from './header/ProfileHeader';
import { ProfileHeaderActions } from './header/ProfileHeaderActions';
import { ProfileSidebar } from './header/ProfileSidebar';
import { ProfileTabs } from './ProfileTabs';
import { candidateIdsOf } from './profileView';
import { ProfileVitalsRow } from './sections/ProfileVitalsRow';
import { type Profile, useProfile } from './useProfile';
import './profile.css';

export interface FullPatientProfileProps extends ScreenProps {
  /** The row that was opened: a patient, or an encounter of one. */
  patient?: Fields | null;
  /** The view to go back to. */
  backPage?: ViewName;
}

/**
 * Stands in for a null or absent row, so that the code below need not check for one.
 */
const NOBODY: Fields = {};
const NOT_LOADED = 'The record has to be loaded before it can be changed.';

/** Everything about one patient, and what desk and ward staff do from here. */
export function FullPatientProfile(props: FullPatientProfileProps) {
  const patient = props.patient ?? NOBODY;
  // Another patient starts with nothing of the last one: no data, no dialog, no answer under way.
  return <PatientProfile key={candidateIdsOf(patient).join() || 'nobody'} {...props} patient={patient} />;
}

/** Of its own dialogs; actions of other areas have theirs. */
type Opened = 'summary' | 'card' | 'staff' | 'edit';

/** Why the vitals may be missing. */
function vitalsNote({ patientId, identity, latest, history, readings }: Profile): string | undefined {
  // Has to come before the check for a patient id: when the identity itself failed there may be no
  // id, and the gap must still be explained.
  if (identity.error && !identity.data) return 'The vitals could not be loaded.';
  // A part counts as failed only with an error and no data; older data that is still there is
  // shown without a note.
  const failed = [latest, history, readings].filter(each => each.error && !each.data);
  if (!patientId || failed.length === 0) return undefined;
  // Three failures of three mean that nothing came; one or two give the weaker wording.
  return failed.length === 3 ? 'The vitals could not be loaded.' : 'Some vitals could not be loaded.';
}

/**
 * Relies on the key set above. Nothing here resets the state, and the row is read only once, so
 * another patient under the same key would still be shown as the first.
 */
function PatientProfile(props: FullPatientProfileProps & { patient: Fields }) {
  const { user, patient, backPage = 'patients' } = props;
  // The caller may make the row anew with every drawing; its patient stays the same.
  const [row] = useState(patient);
  const profile = useProfile(row);
  const [open, setOpen] = useState<Opened>();
  // Kept as it was offered: a discharge takes itself off the list while its dialog is still open.
  const [opened, setOpened] = useState<PatientAction>();
  // After a discharge the stay that has just ended, which the list may still call present.
  const [endedStay, setEndedStay] = useState<string>();
  // Reported by the tabs through onEditing and passed on to useUnsaved; the edit dialog does not
  // set it.
  const [isEditing, setIsEditing] = useState(false);
  // Of the assignment that the dialog is about: what a first try has done is not done again.
  const steps = useRef(eachOnce());
  useUnsaved(isEditing);
  const { onNavigate } = props;
  const body = useBarHeight();
  const close = () => setOpen(undefined);
  // Kept apart from close because the two kinds of dialog have separate states: ending an action
  // must not shut the summary that is opened right after it.
  const endAction = () => setOpened(undefined);
  const assignStaff = () => {
    // Renewed on opening and not on confirming, so a second try from the same dialog still knows
    // which steps are done, while a new assignment starts with none.
    steps.current = eachOnce();
    setOpen('staff');
  };
  const { view, encounter, patientId, identity, loading } = profile;

  const isDeceased = isPatientDeceased(view);
  const { has } = usePermissions();
  const mayChange = has('patient', 'update');
  // Either reason is enough: a patient who has died is read-only even for someone with the update
  // permission.
  const readOnly = isDeceased || !mayChange;
  // The profile can be read-only for a reason of its own, which is joined with the page's so that
  // neither lifts the other.
  const actions = offeredActions({ ...profile.who, readOnly: profile.who.readOnly || readOnly }, has);
  // Before any discharge here, this is the first stay in the list that is not active. Afterwards
  // only the stay just ended will do. Say b was ended, but the list still has b as active and an
  // older a as ended: nothing matches, and the summary waits for the reload. Without the id, the
  // summary of a would open instead.
  const lastStay = profile.admissions.data?.find(
    stay => !isActiveStay(stay) && (!endedStay || stay._id === endedStay),
  );
  // Tells confirmAssignStaff which encounter is meant. Visits that have not loaded count as an
  // empty list.
  const context: EncounterContext = {
    patientId,
    named: view.visit,
    encounter,
    visits: profile.visits.data?.rows ?? [],
  };
  // Each of them can make the patient's bar or the vitals higher, and would push away what stands below.
  const isBarWhole = useAllThere(
    profile.identity,
    profile.record,
    profile.allergies,
    profile.criticals,
    profile.admissions,
    profile.emergencies,
    profile.latest,
    profile.history,
    profile.readings,
  );
  // Closes at once and does not wait for the reload, so the dialog is gone while the page is still
  // being refreshed.
  const afterChange = () => {
    close();
    void profile.reload();
  };

  // A failed identity gets one notice, which replaces those about the record and the missing link.
  // An unknown birth date counts as age 99, so the newborn history appears only for a known age
  // below 18: at 17 it is there, at 18 it is not.
  return (
    <AdminDashboardShell
      user={user}
      activePage="patients"
      breadcrumbItems={['Patients', view.name || 'Patient']}
      onNavigate={onNavigate}
      onLogout={props.onLogout}
      backPage="patientDetails"
    >
      <ProfileHeader profile={profile} onBack={() => onNavigate(backPage)}>
        <ProfileHeaderActions
          loading={loading}
          later={!isBarWhole}
          actions={actions}
          hasDischargeSummary={lastStay !== undefined}
          patientId={patientId}
          patientGender={view.gender}
          dateOfBirth={view.dateOfBirth}
          onAction={id => setOpened(actions.find(each => each.id === id))}
          onDischargeSummary={() => setOpen('summary')}
          onMedicalCard={() => setOpen('card')}
          onUpdateDoctor={mayChange ? assignStaff : undefined}
          onEdit={() => (profile.record.data ? setOpen('edit') : Toast.error(NOT_LOADED))}
        />
      </ProfileHeader>
      {identity.error !== null && !identity.data ? (
        <LoadFailed
          what="The patient record could not be loaded. This is only what the list knew."
          error={identity.error}
          onRetry={identity.reload}
          busy={identity.loading}
        />
      ) : (
        <>
          {profile.record.error !== null && !profile.record.data && (
            <LoadFailed
              what="The patient record could not be loaded. This is only what the list knew."
              error={profile.record.error}
              onRetry={profile.record.reload}
              busy={profile.record.loading}
            />
          )}
          {!loading && !patientId && (
            <Alert color="warning" mb="md">
              This entry is not linked to a patient record: there is nothing more to show.
            </Alert>
          )}
        </>
      )}
      <div className="pfp-oldness">{profile.record.data && <Oldness from={profile.record} />}</div>
      <div ref={body} className="pfp-body" data-later={!isBarWhole || undefined}>
        <ProfileSidebar profile={profile} readOnly={readOnly}>
          {(patientId || loading) && (
            <CareTeamPanel
              patientId={patientId}
              bedId={profile.visit?.bedId}
              readOnly={readOnly || !patientId}
              onAssignDoctor={assignStaff}
              userId={idOf(user) || asText(user.userId)}
            />
          )}
        </ProfileSidebar>
        <div className="pfp-main">
          <ProfileVitalsRow
            vitals={profile.vitals}
            owner={{ ...view, stayBegan: profile.visit?.began }}
            note={vitalsNote(profile)}
          />
          {patientId && (ageOf(view.dateOfBirth) ?? 99) < 18 && (
            <PatientView view="newbornHistory" patientId={patientId} />
          )}
          {patientId && <ProfileTabs profile={profile} readOnly={readOnly} onEditing={setIsEditing} />}
        </div>
      </div>

      {open === 'card' && <HealthIdDialog profile={profile} onClose={close} />}
      {open === 'edit' && (
        <EditPatientDialog
          patientId={patientId || view._id}
          view={view}
          user={user}
          contactOnly={!mayChange}
          onClose={close}
          onSaved={afterChange}
        />
      )}
      {opened?.draw(profile.who, {
        onClose: endAction,
        // Every finished action reloads the profile, but only one that names a stay goes on to the
        // summary. The id is stored, the action is taken down and the summary is asked for; it
        // appears once lastStay finds that stay. Without an id the action stays up until it calls
        // onClose.
        onDone: stayId => {
          void profile.reload();
          if (!stayId) return;
          setEndedStay(stayId);
          endAction();
          setOpen('summary');
        },
      })}
      <AssignStaffModal
        isOpen={open === 'staff'}
        patientId={patientId}
        patientName={view.name}
        onClose={close}
        onConfirm={async decision => {
          // The outcome is awaited before the dialog closes. Should this reject, the line after it
          // is not reached: the dialog stays open, and its steps are kept for another try.
          await tellOutcome(async () => {
            await confirmAssignStaff(decision, context, steps.current);
            return 'The staff was assigned';
          });
          afterChange();
        }}
      />
      {open === 'summary' && lastStay && (
        <PatientView
          view="dischargeSummary"
          admissionId={lastStay._id}
          admission={lastStay}
          patientId={patientId}
          canPublish={false}
          onClose={close}
        />
      )}
    </AdminDashboardShell>
  );
}
