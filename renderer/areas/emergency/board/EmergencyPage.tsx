/*
 * Shows the visits of the emergency department as a table with tabs, and opens the dialogs that
 * register, triage, admit or discharge a patient. `loadBoard` supplies the rows, the rules in
 * `boardRules` sort them into tabs, and the user's role decides which actions a row offers. One
 * state, `opened`, holds the current dialog together with its visit. Dialogs that change a visit
 * reload the list when they are done, which is how a row gets to its new tab. Visits not sent yet
 * are listed, but offer neither a next step nor actions.
 */
import { Button } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import { AdmissionRequestModal, AdmitTransferModal } from '#areas/inpatient/shared/inpatientDialogs';
import { awayText } from '#areas/patients/shared/presentVisit';
import { ExpectedPatients } from '#areas/referrals/shared/ExpectedPatients';
import { useExpectedPatients } from '#areas/referrals/shared/useExpectedPatients';
import { usePermissions } from '#core/access/accessControl';
import { momentText } from '#core/kit/dates';
import { normalizeUserRoles } from '#core/kit/roles';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { useMinute } from '#ui/data/useMinute';
import { Dialog } from '#ui/dialogs/Dialog';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { patientName } from '#ui/people/patientFacts';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import { patientColumn } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { criticalFindings } from '../services/criticalFindings';
import { mayTriage } from '../services/emergencyRules';
import type { EmergencyVisit } from '../services/emergencyService';
import { TRIAGE_LEVELS } from '../services/triageLevels';
import {
  EmergencyRegistrationModal,
  PatientDischargeModal,
  TriageAssessmentModal,
  TriageHistoryTimeline,
} from '../shared/emergencyDialogs';
import { CriticalValues, LevelMark } from '../shared/TriageLevels';
import { waitText } from '../shared/waiting';
import { ED_VISIT_STATUSES } from '../vocabulary';
import { type BoardTab, inTab, isWaiting, leavingOf, levelOfVisit, personOf, statusOf } from './boardRules';
import { loadBoard } from './loadBoard';

/**
 * A component of its own because it reads the clock through a hook: `cell` is a plain callback,
 * run for each row, where React's rules forbid hooks.
 */
const Waiting = ({ since }: { since: string }) => (
  <small className="em-second">{waitText(since, useMinute().getTime())}</small>
);

/**
 * Kept outside the component, so the array stays the same from one render to the next. Cells can
 * therefore use only the visit; whatever depends on the user belongs in the actions of the table.
 */
const columns: Column<EmergencyVisit>[] = [
  patientColumn(personOf),
  {
    id: 'level',
    title: 'Triage',
    value: visit => levelOfVisit(visit),
    align: 'left',
    // A visit without a level reads "Not triaged". Level 2 looks up `level_2` in `TRIAGE_LEVELS`;
    // the `!` relies on an entry for every level that `levelOfVisit` can return. Suicide warnings
    // come before the critical findings.
    cell: visit => {
      const level = levelOfVisit(visit);
      return (
        <>
          {level ? <LevelMark level={level} word={TRIAGE_LEVELS[`level_${level}`]!} /> : 'Not triaged'}
          <CriticalValues of={[...visit.suicideWarnings, ...criticalFindings(visit)]} />
        </>
      );
    },
  },
  {
    id: 'complaint',
    title: 'Complaint',
    value: visit => visit.chiefComplaint,
    cell: visit => (
      <>
        <span className="em-complaint">{visit.chiefComplaint || '—'}</span>
        {visit.meantFor && <small className="em-second">For {visit.meantFor}</small>}
      </>
    ),
  },
  {
    id: 'status',
    title: 'Status',
    value: visit => visit.away || ED_VISIT_STATUSES.label(statusOf(visit)),
    // The order decides which tag wins: not sent comes before away, and away before the status.
    // The badge uses `statusOf` rather than the raw status, so an arrived visit with a triage time
    // already shows as triaged.
    cell: visit =>
      isWaiting(visit) ? (
        <Tag color="warning" title="Nobody else sees this patient until it is sent">
          Not sent yet
        </Tag>
      ) : visit.away ? (
        <Tag color="info">{awayText(visit.away)}</Tag>
      ) : (
        <ED_VISIT_STATUSES.Badge of={statusOf(visit)} />
      ),
  },
  {
    id: 'bed',
    title: 'Bed, doctor',
    // Leaves out whichever part is missing, so a bed without a doctor gives just the bed, with no
    // comma after it.
    value: visit => [visit.bedNumber, visit.doctorName].filter(Boolean).join(', '),
    cell: visit => (
      <>
        {visit.bedNumber || 'No bed'}
        <small className="em-second">{visit.doctorName || 'Not assigned'}</small>
      </>
    ),
  },
  {
    id: 'came',
    title: 'Here since',
    // The value stays the raw date; only the cell turns it into readable text and adds the waiting
    // time.
    value: visit => visit.arrivalDate,
    cell: visit => (
      <>
        {momentText(visit.arrivalDate)}
        <Waiting since={visit.arrivalDate} />
      </>
    ),
  },
];

/**
 * Every dialog but the registration needs a visit, and the union makes the compiler insist on it.
 * Checking `opened.what` below is what gives access to `opened.visit`. That visit is the row as it
 * was when clicked: a later reload does not replace it.
 */
type Opened =
  { what: 'register' } | { what: 'triage' | 'history' | 'leave' | 'admit'; visit: EmergencyVisit };

/** Everybody who is in the emergency department, the most urgent first. */
export function EmergencyPage({ user, onNavigate, onLogout }: ScreenProps) {
  // `expected` is no `BoardTab`, because its rows are referrals and not visits. It has to be split
  // off before `inTab` is called, as the branch below does.
  const [tab, setTab] = useKept<BoardTab | 'expected'>('emergency tab', 'all');
  const [opened, setOpened] = useState<Opened>();
  const visits = useLoaded({
    load: loadBoard,
    changes: ['emergency', 'patients', 'admissions'],
    every: 20_000,
    remember: 'emergency visits',
  });
  // Loaded here and not inside its tab, because the tab shows its count even while another one is
  // open.
  const expected = useExpectedPatients();
  const isClinical = mayTriage(user);
  // Decides both the label of the admit action and the dialog behind it. A doctor asks for a bed
  // even with the right to assign wards; others need that right and admit directly.
  const isDoctor = normalizeUserRoles(user).includes('doctor');
  const { has } = usePermissions();
  const close = () => setOpened(undefined);
  // Undefined until visits are loaded, so that a tab does not claim zero. Each visit is in "all"
  // and in exactly one of the other three: of 9 visits with 4 arrived and 2 admitted, 3 count as
  // seen.
  const count = (of: BoardTab) => visits.data?.filter(visit => inTab(visit, of)).length;
  return (
    <AdminDashboardShell
      user={user}
      activePage="emergency"
      breadcrumbItems={['Emergency']}
      onNavigate={onNavigate}
      onLogout={onLogout}
    >
      <PageHeader title="Emergency" detail="Everybody in the emergency department, the most urgent first">
        <Button leftSection={<IconPlus size={16} />} onClick={() => setOpened({ what: 'register' })}>
          Register emergency
        </Button>
      </PageHeader>
      <PageCard flush>
        <Toolbar>
          <ViewTabs
            label="Emergency visits"
            value={tab}
            onChange={setTab}
            options={[
              { value: 'all', label: 'All', count: count('all') },
              {
                value: 'arrived',
                label: ED_VISIT_STATUSES.label('arrived'),
                count: count('arrived'),
                color: 'urgent',
              },
              { value: 'seen', label: 'Triaged', count: count('seen') },
              { value: 'admitted', label: 'Wait for a bed', count: count('admitted') },
              { value: 'expected', label: 'On the way', count: expected.data?.length, color: 'critical' },
            ]}
          />
        </Toolbar>
        {tab === 'expected' ? (
          <ExpectedPatients from={expected} user={user} />
        ) : (
          <Loaded from={visits} failed="The emergency visits could not be loaded.">
            {rows => (
              <DataTable
                label="Emergency visits"
                people
                rows={rows.filter(visit => inTab(visit, tab))}
                columns={columns}
                critical={visit => levelOfVisit(visit) === 1 || criticalFindings(visit).length > 0}
                empty="Nobody is in the emergency department"
                filtered={tab !== 'all' && rows.length > 0}
                onClearFilters={() => setTab('all')}
                onOpen={visit =>
                  onNavigate('patientDetails', { ...leavingOf(visit), edStatus: visit.status })
                }
                openLabel=""
                next={visit =>
                  isClinical && !isWaiting(visit) && statusOf(visit) === 'arrived'
                    ? { label: 'Triage', onClick: () => setOpened({ what: 'triage', visit }) }
                    : undefined
                }
                actions={visit =>
                  isWaiting(visit)
                    ? []
                    : [
                        isClinical &&
                          statusOf(visit) !== 'arrived' && {
                            label: 'Triage again',
                            // Opens the same dialog as the first triage. That one is the row's
                            // next step while the status is `arrived`, this one appears for any
                            // other status, so a row never offers both.
                            onClick: () => setOpened({ what: 'triage', visit }),
                          },
                        (isDoctor || has('ward', 'assign')) && {
                          label: isDoctor ? 'Ask for a bed' : 'Admit to a ward',
                          // Stores only the visit. Which dialog appears is decided at rendering by
                          // `isDoctor`, the same test that chose the label, so the two must stay
                          // in step.
                          onClick: () => setOpened({ what: 'admit', visit }),
                        },
                        { label: 'Triage history', onClick: () => setOpened({ what: 'history', visit }) },
                        {
                          label: 'Discharge',
                          danger: true,
                          // The dialog gets the row through `leavingOf`, which adds the id of the
                          // visit to the patient's own data.
                          onClick: () => setOpened({ what: 'leave', visit }),
                        },
                      ]
                }
              />
            )}
          </Loaded>
        )}
      </PageCard>
      {opened?.what === 'register' && (
        <EmergencyRegistrationModal onClose={close} onEmergencyAdded={() => void visits.reload()} />
      )}
      {opened?.what === 'triage' && (
        <TriageAssessmentModal
          patient={{ ...personOf(opened.visit), chiefComplaint: opened.visit.chiefComplaint }}
          emergencyVisitId={opened.visit._id}
          onSuccess={() => void visits.reload()}
          onClose={close}
        />
      )}
      {opened?.what === 'admit' &&
        (isDoctor ? (
          <AdmissionRequestModal patient={leavingOf(opened.visit)} onClose={close} />
        ) : (
          <AdmitTransferModal
            patient={leavingOf(opened.visit)}
            mode="ed-to-ipd"
            onDone={() => void visits.reload()}
            onClose={close}
          />
        ))}
      {opened?.what === 'history' && (
        <Dialog title={patientName(personOf(opened.visit))} size={720} onClose={close}>
          <TriageHistoryTimeline
            patientId={personOf(opened.visit)._id}
            emptyText="This patient has no triage yet."
          />
        </Dialog>
      )}
      {opened?.what === 'leave' && (
        <PatientDischargeModal
          patient={leavingOf(opened.visit)}
          onDischarged={() => void visits.reload()}
          onClose={close}
        />
      )}
    </AdminDashboardShell>
  );
}
