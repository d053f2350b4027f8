/*
 * Shows the standing facts about a patient beside the profile. The health card comes first and
 * keeps its rows even when a value is unknown; then come the caller's children, the sections built
 * from the SECTIONS table, and the next of kin. Each section is a function from the view to rows,
 * and the sidebar drops rows without a value. Chronic conditions take a way of their own, because
 * there an absent value may mean "none", "not loaded yet" or "failed".
 */
import { Anchor } from '@mantine/core';
import { type ReactNode, useState } from 'react';
import { dateOnly, formatDay } from '#core/kit/dates';
import { PageCard } from '#ui/page/PageCard';
import { NuicRow } from '../../identity/NuicRow';
import { formatEstimatedAge } from '../../shared/ageRules';
import { GOVERNMENT_IDS } from '../../shared/identityVerification';
import { languageLabel } from '../../shared/languages';
import { cameWith } from '../../shared/patientState';
import { visitLink } from '../../shared/presentVisit';
import { NextOfKinCard } from '../../shared/record/NextOfKinCard';
import { LogWeightHeightModal } from '../../shared/vitals/LogWeightHeightModal';
import { educationLevelLabel, employmentStatusLabel, maritalStatus } from '../../vocabulary';
import type { ProfilePatientView } from '../profileView';
import type { Profile } from '../useProfile';

type Row = [label: string, value: ReactNode];

/**
 * A code alone is no phone number: "+675" without a number gives an empty text and the row
 * disappears, while "+675" and "70001234" give "+675 70001234", and a number without a code stands
 * alone.
 */
const phoneOf = ({ phoneCountryCode, phoneNumber }: ProfilePatientView) =>
  phoneNumber ? [phoneCountryCode, phoneNumber].filter(Boolean).join(' ') : '';

const birthOf = (view: ProfilePatientView) =>
  view.dateOfBirth
    ? formatEstimatedAge(view.dateOfBirth, view.dateOfBirthEstimated, date =>
        formatDay(dateOnly(date), 'short'),
      )
    : '';

/**
 * Sections and rows appear in the order written here. A row may yield an empty text, undefined or
 * false; the sidebar filters these out, so no row needs a check of its own.
 */
const SECTIONS: { title: string; rows: (view: ProfilePatientView) => Row[] }[] = [
  {
    title: 'Person',
    // For a patient who is not unknown the first value is false, which hides the notes even if
    // some are still stored.
    rows: view => [
      // All that anybody has to find out by who this is.
      ['Known of them', view.isUnknownPatient && view.unknownPatientNotes],
      ['Date of birth', birthOf(view)],
      ['Place of birth', view.placeOfBirth],
      ['Nationality', view.nationality],
      ['Marital status', maritalStatus.label(view.maritalStatus)],
      ['Language', view.preferredLanguage && languageLabel(view.preferredLanguage)],
      ['Religion', view.religion],
      ['Ethnicity', view.ethnicity],
      ...Object.entries(GOVERNMENT_IDS).map(
        ([field, label]): Row => [label, view[field as keyof typeof GOVERNMENT_IDS]],
      ),
    ],
  },
  {
    title: 'Contact',
    rows: view => [
      ['Phone', phoneOf(view)],
      ['Other phone', view.alternatePhone],
      ['E-mail', view.email],
      ['Address', view.address],
      ['Village', view.village],
      ['Island', view.island],
      ['Ward (area)', view.geoWard],
      ['LLG', view.llg],
      ['District', view.district],
      ['Province', view.state],
      ['Emergency contact', view.emergencyContactName],
      ['Relationship', view.emergencyContactRelationship],
      ['Contact’s phone', view.emergencyContactPhone],
    ],
  },
  {
    title: 'Work and insurance',
    rows: view => [
      ['Occupation', view.occupation],
      ['Employer', view.employerName],
      ['Employer’s address', view.employerAddress],
      ['Education', educationLevelLabel(view.educationLevel)],
      ['Employment', employmentStatusLabel(view.employmentStatus)],
      ['Insurance', view.insuranceProvider],
      ['Policy', view.insurancePolicyNumber],
    ],
  },
];

const ProfileRow = ({ label, children }: { label: string; children: ReactNode }) => (
  <div className="pfp-sb-row">
    <span className="pfp-sb-label">{label}</span>
    <span className="pfp-sb-value">{children}</span>
  </div>
);

interface KnownConditionsProps {
  profile: Profile;
  /** What is known of it, from whichever source. */
  children?: ReactNode;
}

/** A list that decides over treatments: a failed load never reads like "none", nor a part like everything. */
function KnownConditions({ profile, children }: KnownConditionsProps) {
  const { identity, record, loading, conditions: list } = profile;
  // An empty identifier that has been loaded means there is no patient record to wait for. While
  // the identity itself is still undefined, this does not apply and the checks below decide.
  if (identity.data?.patientId === '') return children || '—';
  // Undefined means not loaded; an empty list has been loaded and is not missing. Only when both
  // sources are there may an empty result read "None recorded".
  const missing = [record, list].filter(part => part.data === undefined);
  if (missing.length === 0) return children || 'None recorded';
  // What one source has already given is shown while the other is still on its way.
  if (loading || missing.some(part => part.loading)) return children || '…';
  // Reloads just what is missing: if the record came and the list failed, only the list is asked
  // for again. A list that is still waiting is not reloaded itself; the identity is.
  const retry = () => (list.waiting ? [identity] : missing).map(part => part.reload());
  return (
    <>
      {children}{' '}
      <span className="pfp-failed">
        {children ? 'There may be more: not all could be loaded.' : 'Could not be loaded.'}{' '}
        <Anchor component="button" type="button" size="sm" onClick={retry}>
          Try again
        </Anchor>
      </span>
    </>
  );
}

interface ProfileSidebarProps {
  profile: Profile;
  /** Nothing is measured here any more, or not by this role. */
  readOnly: boolean;
  children?: ReactNode;
}

/** Who the patient is, in rows; only what is known. */
export function ProfileSidebar({ profile, readOnly, children }: ProfileSidebarProps) {
  const { view, patientId } = profile;
  // The dialog is mounted only while this is true, so it starts afresh each time it is opened.
  const [isSizing, setIsSizing] = useState(false);
  return (
    <aside className="pfp-sidebar" aria-label="About the patient">
      <PageCard title="Health">
        <ProfileRow label="Chronic conditions">
          <KnownConditions profile={profile}>{view.chronicConditions}</KnownConditions>
        </ProfileRow>
        {view.acuteConditions && <ProfileRow label="Acute conditions">{cameWith(view)}</ProfileRow>}
        <ProfileRow label="Blood group">{view.bloodGroup || '—'}</ProfileRow>
        <ProfileRow label="Height and weight">
          {view.heightWeight || 'Not measured'}{' '}
          {patientId && !readOnly && (
            <Anchor component="button" type="button" size="sm" onClick={() => setIsSizing(true)}>
              Record
            </Anchor>
          )}
        </ProfileRow>
      </PageCard>
      {isSizing && (
        <LogWeightHeightModal
          patient={{ ...view, _id: patientId }}
          visitLink={visitLink(profile.visit)}
          onClose={() => setIsSizing(false)}
        />
      )}
      {children}
      {SECTIONS.map(({ title, rows }) => {
        // Drops every falsy value, so a number 0 would vanish as well; a row that must show one
        // has to pass it as text.
        const known = rows(view).filter(([, value]) => value);
        // The patient's identifier in the "Person" section, and something falsy in the others or
        // without a patient.
        const nuicOf = title === 'Person' && patientId;
        // A section without known rows disappears, except "Person" with a patient: there NuicRow
        // still has to appear, and gets the section's title because no card surrounds it.
        if (known.length === 0)
          return nuicOf ? <NuicRow key={title} patientId={nuicOf} cardTitle={title} /> : null;
        return (
          <PageCard key={title} title={title}>
            {known.map(([label, value]) => (
              <ProfileRow key={label} label={label}>
                {value}
              </ProfileRow>
            ))}
            {nuicOf && <NuicRow patientId={nuicOf} />}
          </PageCard>
        );
      })}
      {patientId && <NextOfKinCard patientId={patientId} />}
    </aside>
  );
}
