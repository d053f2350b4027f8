import { Tabs } from '@mantine/core';
import { useState } from 'react';
import { asText } from '#core/kit/answers';
import { Loaded } from '#ui/data/Loaded';
import { PageCard } from '#ui/page/PageCard';
import { VisitSummaryReportDialog } from '#ui/print/patientPapers';
import { DataTable } from '#ui/table/DataTable';
import { MedicinesCard } from '../shared/medicines/MedicinesCard';
import { withAreaSections } from '../shared/patientParts';
import { visitLink } from '../shared/presentVisit';
import { countOfVisits, LoadedVisits } from '../shared/record/LoadedVisits';
import { isCriticalResult, resultColumns, visitColumns } from '../shared/record/recordColumns';
import { recordSections } from '../shared/record/recordSections';
import { VitalTrends } from '../shared/trends/VitalTrends';
import { AddVitalsModal, type AddVitalsModalProps } from '../shared/vitals/AddVitalsModal';
import { OverviewTab } from './sections/OverviewTab';
import { Procedures } from './sections/Procedures';
import { StayHistory } from './sections/StayHistory';
import type { Profile } from './useProfile';

interface ProfileTabsProps {
  profile: Profile;
  /** Nothing more is recorded of somebody who has died. */
  readOnly: boolean;
  /** Told whether something is being written that leaving would lose. */
  onEditing?: (isEditing: boolean) => void;
}

// What is typed in these sections waits while another one is looked at.
const KEPT = new Set(['treatments', 'body-maps', 'documents']);

function VitalsTab({ profile, readOnly }: Pick<ProfileTabsProps, 'profile' | 'readOnly'>) {
  const [type, setType] = useState<AddVitalsModalProps['type']>();
  const { history, view, patientId, visit } = profile;
  return (
    <div>
      <Loaded from={history} failed="The vitals could not be loaded.">
        {answer => <VitalTrends history={answer} owner={view} onAdd={readOnly ? undefined : setType} />}
      </Loaded>
      {type && (
        <AddVitalsModal
          patient={{ ...view, _id: patientId }}
          type={type}
          visitLink={visitLink(visit)}
          onClose={() => setType(undefined)}
        />
      )}
    </div>
  );
}

/** Where and when the patient was seen, each visit with its summary. */
function VisitsTable({ visits }: Pick<Profile, 'visits'>) {
  const [summaryOf, setSummaryOf] = useState<string>();
  return (
    <PageCard title="Visits" count={countOfVisits(visits)} flush>
      <LoadedVisits from={visits}>
        {rows => (
          <DataTable
            label="Visits"
            rows={rows}
            columns={visitColumns}
            // Another hospital's server makes its own.
            next={({ _id, sharedFrom }) =>
              _id && !sharedFrom ? { label: 'Summary', onClick: () => setSummaryOf(_id) } : undefined
            }
          />
        )}
      </LoadedVisits>
      {summaryOf && <VisitSummaryReportDialog visitId={summaryOf} onClose={() => setSummaryOf(undefined)} />}
    </PageCard>
  );
}

/** The sections below the header; each loads when it is opened. */
export function ProfileTabs({ profile, readOnly, onEditing }: ProfileTabsProps) {
  const [tab, setTab] = useState('overview');
  const [opened, setOpened] = useState<ReadonlySet<string>>(new Set());
  const open = (id: string) => {
    setTab(id);
    setOpened(others => new Set(others).add(id));
  };
  const { patientId, visits, results } = profile;
  const shown = recordSections(profile, { readOnly, canVaccinate: false, onDrawing: onEditing });
  const own = [
    { id: 'overview', label: 'Overview', draw: () => <OverviewTab profile={profile} onTab={open} /> },
    { id: 'history', label: 'History', draw: shown.history },
    { id: 'visits', label: 'Visits', draw: () => <VisitsTable visits={visits} /> },
    { id: 'vitals', label: 'Vitals', draw: () => <VitalsTab profile={profile} readOnly={readOnly} /> },
    {
      id: 'labs',
      label: 'Labs',
      draw: () => (
        <>
          {shown.laboratory()}
          <PageCard title="Results" count={results.data?.length} flush>
            <Loaded from={results} failed="The results could not be loaded." empty="No results">
              {rows => (
                <DataTable
                  label="Laboratory results"
                  rows={rows}
                  columns={resultColumns}
                  critical={isCriticalResult}
                  pageSize={25}
                />
              )}
            </Loaded>
          </PageCard>
        </>
      ),
    },
    { id: 'imaging', label: 'Imaging', draw: shown.imaging },
    {
      id: 'medicines',
      label: 'Medicines',
      draw: () => <MedicinesCard medicines={profile.medicines} safety={profile.safety} />,
    },
    {
      id: 'stays',
      label: 'Stays',
      draw: () => (
        <>
          <StayHistory patientId={patientId} admissions={profile.admissions} />
          <Procedures patientId={patientId} />
        </>
      ),
    },
    { id: 'referrals', label: 'Referrals', draw: shown.referrals },
    { id: 'immunizations', label: 'Immunizations', draw: shown.immunisations },
    { id: 'treatments', label: 'Treatments', draw: shown.treatments },
    { id: 'body-maps', label: 'Body maps', draw: shown.bodyMaps },
    { id: 'photos', label: 'Photos', draw: shown.photos },
    { id: 'documents', label: 'Documents', draw: shown.documents },
  ];
  const tabs = withAreaSections({ record: own, orders: [], care: [] }, profile.who).flat();
  return (
    <Tabs value={tab} onChange={value => open(asText(value))}>
      <Tabs.List className="pfp-tabs" aria-label="Sections of the record">
        {tabs.map(({ id, label }) => (
          <Tabs.Tab key={id} value={id}>
            {label}
          </Tabs.Tab>
        ))}
      </Tabs.List>
      {tabs.map(({ id, draw }) => (
        <Tabs.Panel key={id} value={id} className="pfp-panel">
          {(tab === id || (KEPT.has(id) && opened.has(id))) && draw()}
        </Tabs.Panel>
      ))}
    </Tabs>
  );
}
