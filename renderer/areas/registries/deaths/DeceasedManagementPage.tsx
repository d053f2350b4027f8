/*
 * Shows either one death record or the overview with the deaths still to be registered, the
 * register and the morgue bays, for an administrator's or a nurse's desk. Rows, bays and a
 * finished registration all lead to the record through the same opened state, and going back
 * clears it. Staff, certificate handling and bays are loaded once here and handed down, so both
 * views and the dialogs work on the same data. The rights derived from the desk decide which
 * buttons and callbacks the children get; a callback left undefined means the action is not
 * offered.
 */
import { Button } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import { staffService } from '#areas/staff/services/staffService';
import { ActionError } from '#ui/data/ActionError';
import { Below } from '#ui/data/Below';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { useOwnTop } from '#ui/data/useOwnTop';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import type { DeceasedListRow } from '../services/death';
import { morgueBayService } from '../services/morgueBayService';
import { registryService } from '../services/registryService';
import { MorgueBayOccupancyList } from './bays/MorgueBayOccupancyList';
import { MorgueBaysManagement } from './bays/MorgueBaysManagement';
import { DeceasedManagementTabs } from './DeceasedManagementTabs';
import { type DeathDesk, useDeathRights } from './deathRights';
import { DeceasedRecord } from './record/DeceasedRecord';
import { useCertificate } from './record/useCertificate';
import { DeceasedRegister } from './register/DeceasedRegister';
import { PendingDeaths } from './register/PendingDeaths';
import { DeathDialog, type DeathDialogProps } from './registration/DeathDialog';
import './deaths.css';

interface DeceasedPageProps extends ScreenProps {
  desk: DeathDesk;
  /**
   * Read for the first state only: changing it while the page stands opens neither another record
   * nor the bays.
   */
  initialOptions?: DeceasedOptions | null;
}

/** What other screens may ask of the page. */
export interface DeceasedOptions {
  /** The record that opens at once. */
  deathId?: string;
  /** Opens the set-up of the morgue's bays. */
  managesBays?: boolean;
}

/**
 * The id alone is enough to open a record, as from a bay or another screen. Where the row is
 * already at hand it comes along and is passed on as what is known so far.
 */
interface Opened {
  id: string;
  death?: DeceasedListRow;
}

/**
 * One shared array instead of a new [] per render, so the staff list keeps its identity while the
 * doctors are still loading.
 */
const NO_STAFF: readonly object[] = [];

/** The dead of the hospital: who is not registered yet, the register, and where the bodies are. */
function DeceasedPage({ desk, user, initialOptions, onNavigate, onLogout }: DeceasedPageProps) {
  const title = desk === 'nurse' ? 'Deceased' : 'Deceased Management';
  // The desk alone does not make an administrator: isAdmin also asks for the role of the signed-in
  // person, so the admin page can still hide the administrators' tools.
  const rights = useDeathRights(desk);
  // Undefined shows the overview. The id is also the key of the record view, so going straight
  // from one death to another starts that view afresh instead of carrying its state over.
  const [opened, open] = useState<Opened | undefined>(
    initialOptions?.deathId ? { id: initialOptions.deathId } : undefined,
  );
  useOwnTop(opened !== undefined);
  // Three cases: undefined keeps the dialog closed, {} opens it empty, and a value with deceased
  // opens it filled with the patient, time of death and ward of a pending row.
  const [registering, register] = useState<Pick<DeathDialogProps, 'deceased'>>();
  // Another screen's request to manage the bays is dropped for anyone without the admin right,
  // since the dialog further down checks this state and not the right.
  const [managesBays, setManagesBays] = useState(rights.isAdmin && initialOptions?.managesBays === true);
  const people = useLoaded({
    remember: 'staff who certify',
    load: signal => staffService.getAllPaginatedForNurseDashboard({ role: 'Doctor' }, signal),
  });
  const staff = people.data ?? NO_STAFF;
  // Held above both views because the record and the register each issue through it; the preview
  // is rendered beside them and so does not depend on which one is showing.
  const certificate = useCertificate(staff);
  const pending = useLoaded({
    load: signal => registryService.getPendingDeathRegistrations({}, signal),
    changes: ['deaths', 'deceased', 'patients'],
  });
  // The bay card and the management dialog read this one state, so a reload after a bay was saved
  // reaches both.
  const bays = useLoaded({
    remember: 'morgue bays',
    load: signal => morgueBayService.getAll({ limit: 200 }, signal),
    changes: ['morgue-bays', 'deaths'],
  });
  return (
    <AdminDashboardShell
      user={user}
      activePage="deceased"
      breadcrumbItems={[title]}
      onNavigate={onNavigate}
      onLogout={onLogout}
    >
      {opened ? (
        <DeceasedRecord
          key={opened.id}
          id={opened.id}
          known={opened.death}
          rights={rights}
          staff={staff}
          certificate={certificate}
          onAutopsy={rights.isAdmin ? postmortemId => onNavigate('postmortem', { postmortemId }) : undefined}
          onBack={() => open(undefined)}
        />
      ) : (
        <>
          <PageHeader title={title}>
            {rights.mayRegister && (
              <Button leftSection={<IconPlus size={16} />} onClick={() => register({})}>
                Register death
              </Button>
            )}
          </PageHeader>
          {desk === 'admin' && (
            <DeceasedManagementTabs active="deceased" user={user} onNavigate={onNavigate} />
          )}
          <ActionError of={certificate} />
          <div className="de-page">
            <div>
              <PendingDeaths
                from={pending}
                mayTakeBack={rights.isAdmin}
                onRegister={
                  rights.mayRegister
                    ? ({ patient, diedAt, ward }) => register({ deceased: { patient, diedAt, place: ward } })
                    : undefined
                }
              />
              <Below of={[pending]}>
                <DeceasedRegister
                  rights={rights}
                  staff={staff}
                  onOpen={death => open({ id: death._id, death })}
                  onCertificate={certificate.run}
                />
              </Below>
            </div>
            <PageCard
              title="Morgue bays"
              flush
              tools={
                rights.isAdmin && (
                  <Button size="compact-sm" variant="default" onClick={() => setManagesBays(true)}>
                    Manage
                  </Button>
                )
              }
            >
              <Loaded
                from={bays}
                failed="The morgue bays could not be loaded."
                empty="No morgue bays are set up."
              >
                {rows => <MorgueBayOccupancyList bays={rows} onOpen={id => open({ id })} />}
              </Loaded>
            </PageCard>
          </div>
        </>
      )}
      {certificate.preview}
      {managesBays && <MorgueBaysManagement from={bays} onClose={() => setManagesBays(false)} />}
      {registering && (
        <DeathDialog
          {...registering}
          rights={rights}
          staff={staff}
          onRegistered={death => {
            // The dialog goes first, then the new record takes the place of the overview. A death
            // that came back without an id cannot be opened, and the overview stays.
            register(undefined);
            if (death._id) open({ id: death._id, death });
          }}
          onClose={() => register(undefined)}
        />
      )}
    </AdminDashboardShell>
  );
}

/**
 * The desk is fixed by the two components below and left out of their props, so a caller cannot
 * choose it.
 */
type OwnProps = Omit<DeceasedPageProps, 'desk'>;
export const DeceasedManagementPage = (props: OwnProps) => <DeceasedPage {...props} desk="admin" />;
export const NurseDeceasedPage = (props: OwnProps) => <DeceasedPage {...props} desk="nurse" />;
