import { Button, SegmentedControl } from '@mantine/core';
import { IconPlus, IconSettings } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { findActiveNicuAdmissionForBirth } from '#areas/inpatient/services/nicuRules';
import { NicuDischargeDialog } from '#areas/inpatient/shared/newborn';
import { nameWithMark } from '#core/display/babies';
import { asText, type Fields, idOf, inside } from '#core/kit/answers';
import { ActionErrors } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useKept } from '#ui/data/useKept';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { PageHeader } from '#ui/page/PageHeader';
import { StatTiles } from '#ui/page/StatTiles';
import { ViewTabs } from '#ui/page/ViewTabs';
import { patientName } from '#ui/people/patientFacts';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import { type Birth, birthOf } from '../services/birth';
import { type BirthScope, useBirthRights } from '../services/birthRights';
import { discardBirth, sendAsAnotherBaby, sendBirthAgain } from '../services/refusedBirths';
import { isUnsentStay } from '../services/unsentStays';
import { BirthRegistrationDialog } from '../shared/BirthRegistrationDialog';
import { setVaccinationsEntry, takeVaccinationsReturnTab } from '../vaccines/settings/settingsEntry';
import { useDueList } from '../vaccines/useDueList';
import { VaccinationsWorklist } from '../vaccines/VaccinationsWorklist';
import { AssignBirthStaffDialog } from './AssignBirthStaffDialog';
import type { BirthDesk, BirthsOptions, BirthsView } from './birthDesks';
import { useBirthFigures, useOwnBirths } from './birthFigures';
import { ChildrenView } from './children/ChildrenView';
import { deleteRegistration, deletionText } from './deleteBirth';
import { NewbornsView } from './newborns/NewbornsView';
import { NicuFeed } from './newborns/NicuFeed';
import { useNewborns } from './newborns/useNewborns';
import { ChildRecord, type OpenedChild } from './record/ChildRecord';
import { ChildRecordErrorBoundary } from './record/ChildRecordErrorBoundary';
import { BirthRegister } from './register/BirthRegister';
import './births.css';

export interface BirthsPageProps extends ScreenProps {
  desk: BirthDesk;
  initialOptions?: BirthsOptions | null;
}

type Asked = { what: 'edit' | 'assign' | 'discharge'; birth: Birth };

const SCOPES = [
  { value: 'mine', label: 'My patients' },
  { value: 'facility', label: 'Whole hospital' },
];

/** Births, the newborn unit, children and their vaccines. */
export function BirthsPage({ desk, user, initialOptions, onNavigate, onLogout }: BirthsPageProps) {
  const title = desk === 'nurse' ? 'Births & Children' : 'Birth/Child Management';
  const [kept, setView] = useKept<BirthsView>(`births.view.${desk}`, 'births');
  const [wished, setWished] = useState(
    () => initialOptions?.view ?? (takeVaccinationsReturnTab() as BirthsView | undefined),
  );
  const view = wished ?? kept;
  const [scope, setScope] = useKept<BirthScope>('births.scope', 'mine');
  const ownScope = desk === 'nurse' ? scope : 'facility';
  const [opened, open] = useState<OpenedChild | undefined>(
    initialOptions?.patientId ? { patientId: initialOptions.patientId, name: '' } : undefined,
  );
  const [isRegistering, setRegistering] = useState(false);
  const [asked, ask] = useState<Asked>();
  const rights = useBirthRights(desk, ownScope);
  const isOwn = ownScope === 'mine';
  // Where a baby lies is asked of all of them, also by whoever works with a few.
  const everybody = useNewborns('facility');
  const ownNewborns = useNewborns('mine', isOwn);
  const newborns = isOwn ? ownNewborns : everybody;
  const own = useOwnBirths(isOwn);
  const ownChildren = useMemo(
    () => (isOwn ? new Set(own.data?.map(({ childPatientId }) => childPatientId)) : undefined),
    [isOwn, own.data],
  );
  const due = useDueList({ onlyPatientIds: ownChildren });
  const show = (next: BirthsView) => {
    setWished(undefined);
    setView(next);
  };
  const figures = useBirthFigures({
    desk,
    view,
    newborns,
    due,
    own: isOwn ? own : undefined,
    onView: show,
  });
  const stays = (everybody.data ?? []).filter(stay => !isUnsentStay(stay));
  const stayOf = (birth: Birth) =>
    birth.isStillbirth ? undefined : findActiveNicuAdmissionForBirth(birth, stays);
  const openBirth = (birth: Birth) => open({ birth, patientId: birth.childPatientId, name: birth.name });
  const openPatient = (patient: Fields) => open({ patientId: idOf(patient), name: patientName(patient) });
  const close = () => ask(undefined);
  const prompt = usePrompt();
  const deletion = useAction((birth: Birth) => deleteRegistration(desk, birth, stays), {
    done: 'Registration deleted',
    failed: 'Failed to delete birth record.',
    reload: everybody,
  });
  const resending = useAction(sendBirthAgain, {
    done: isWithoutCot =>
      isWithoutCot
        ? 'The cot is taken: it is sent again without one. Give the baby another from the list of the newborn unit.'
        : 'It is sent again. What the server says against it is listed under "Not saved".',
  });
  const joining = useAction(sendAsAnotherBaby, {
    done: 'It is sent again as the next baby of this delivery.',
    failed: 'The other babies of this delivery could not be looked up.',
  });
  const discarding = useAction(discardBirth, { done: 'Registration discarded' });
  const remove = async (birth: Birth) => {
    const isMeant = await prompt.confirm({
      title: 'Delete this registration?',
      message: deletionText(desk, birth),
      confirmLabel: 'Delete registration',
      danger: true,
    });
    if (isMeant) await deletion.run(birth);
  };
  const join = async (birth: Birth) => {
    const isMeant = await prompt.confirm({
      title: 'Is it another baby of this delivery?',
      message: `The server says: “${asText(birth.raw._syncError)}” If that is a brother or sister, this baby is registered as the next one of the same delivery, and they are marked as born together.`,
      confirmLabel: 'It is another baby',
    });
    if (isMeant) await joining.run(birth);
  };
  const discard = async (birth: Birth) => {
    const isMeant = await prompt.confirm({
      title: 'Discard this registration?',
      message: `The server does not have the registration of ${nameWithMark(birth.name, birth.raw)} that was entered here: ${asText(birth.raw._syncError) || 'it was refused'}. Its findings, a stay in the newborn unit and doses that were ticked are lost.`,
      confirmLabel: 'Discard',
      danger: true,
    });
    if (isMeant) await discarding.run(birth);
  };
  const stay = asked && stayOf(asked.birth);

  return (
    <AdminDashboardShell
      user={user}
      activePage="registry"
      breadcrumbItems={[title]}
      onNavigate={onNavigate}
      onLogout={onLogout}
    >
      {opened ? (
        <ChildRecordErrorBoundary key={opened.patientId || opened.birth?._id} onBack={() => open(undefined)}>
          <ChildRecord desk={desk} stays={stays} child={opened} onBack={() => open(undefined)} />
        </ChildRecordErrorBoundary>
      ) : (
        <>
          <PageHeader title={title}>
            {desk === 'nurse' && view !== 'children' && (
              <SegmentedControl
                aria-label="Whose"
                data={SCOPES}
                value={scope}
                onChange={value => setScope(value as BirthScope)}
              />
            )}
            {rights.mayRegister && (
              <Button leftSection={<IconPlus size={16} />} onClick={() => setRegistering(true)}>
                Register birth
              </Button>
            )}
          </PageHeader>
          <div className="bn-views">
            <ViewTabs
              label="View"
              value={view}
              onChange={show}
              options={[
                { value: 'births', label: 'Births' },
                { value: 'newborns', label: 'Newborn unit', count: newborns.data?.length },
                { value: 'children', label: 'Children' },
                ...(due.isVisible
                  ? [
                      {
                        value: 'vaccinations' as const,
                        label: 'Vaccinations',
                        color: 'warning',
                        count: (!isOwn || own.data) && due.loaded.data ? due.summary.children : undefined,
                        hint: 'Children who need a vaccine',
                      },
                    ]
                  : []),
              ]}
            />
          </div>
          <ActionErrors of={[deletion, resending, joining, discarding]} />
          {figures.length > 0 && <StatTiles flat tiles={figures} />}
          {view === 'births' && (
            <BirthRegister
              desk={desk}
              scope={ownScope}
              onOpen={openBirth}
              actions={birth => {
                const isKnown = !birth._id.startsWith('local_');
                const own = stayOf(birth);
                // The child's record goes along: nobody could free its cot any more.
                const isHeld =
                  desk === 'frontdesk' && Boolean(own || birth.nicuAdmissionId) && !rights.mayDischarge(own);
                return [
                  Boolean(birth.raw._syncFailed) && {
                    label: 'Send again',
                    disabled: resending.busy,
                    onClick: () => resending.run(birth),
                  },
                  Boolean(birth.raw._isDouble) && {
                    label: 'It is another baby of this delivery',
                    disabled: joining.busy,
                    onClick: () => join(birth),
                  },
                  Boolean(birth.raw._syncFailed) && {
                    label: 'Discard',
                    danger: true,
                    disabled: discarding.busy,
                    onClick: () => discard(birth),
                  },
                  isKnown &&
                    rights.mayEdit(birth) && {
                      label: 'Edit Birth Record',
                      onClick: () => ask({ what: 'edit', birth }),
                    },
                  isKnown &&
                    rights.mayAssign &&
                    !birth.isStillbirth &&
                    !birth.childHasDied && {
                      label: 'Assign staff',
                      onClick: () => ask({ what: 'assign', birth }),
                    },
                  own &&
                    rights.mayDischarge(own) && {
                      label: 'Discharge from NICU',
                      onClick: () => ask({ what: 'discharge', birth }),
                    },
                  isKnown &&
                    rights.mayDelete && {
                      label: 'Delete',
                      danger: true,
                      disabled: isHeld || deletion.busy,
                      hint: isHeld
                        ? 'The baby lies in the newborn unit and has to leave it first'
                        : undefined,
                      onClick: () => remove(birth),
                    },
                ];
              }}
            />
          )}
          {view === 'newborns' && (
            <NewbornsView
              desk={desk}
              newborns={newborns}
              rights={rights}
              onNavigate={onNavigate}
              user={user}
              onView={each =>
                open({
                  patientId: each.patientId,
                  name: each.patient.name,
                  birthId: each.birthRegistryId,
                  birth: isUnsentStay(each) ? birthOf(inside(each._birth)) : undefined,
                  part: each.patientId ? 'vitals' : undefined,
                })
              }
            />
          )}
          {view === 'children' && <ChildrenView onOpen={openPatient} />}
          {view === 'vaccinations' && isOwn && !own.data && (
            <Loaded from={own} failed="Your own babies could not be loaded.">
              {() => null}
            </Loaded>
          )}
          {view === 'vaccinations' && (!isOwn || own.data) && (
            <div className={desk === 'frontdesk' ? 'bn-beside' : undefined}>
              <VaccinationsWorklist
                due={due}
                onViewChild={openPatient}
                headerActions={
                  desk === 'frontdesk' &&
                  rights.isFacilityAdmin && (
                    <Button
                      variant="default"
                      leftSection={<IconSettings size={16} />}
                      title="Settings → Vaccinations"
                      onClick={() => {
                        setVaccinationsEntry('registry');
                        onNavigate('vaccineSettings');
                      }}
                    >
                      Vaccine settings
                    </Button>
                  )
                }
              />
              {desk === 'frontdesk' && <NicuFeed newborns={newborns} />}
            </div>
          )}
        </>
      )}
      {isRegistering && (
        <BirthRegistrationDialog
          desk={desk}
          // Where the new row stands.
          onSaved={() => show('births')}
          onSetupWard={
            desk === 'frontdesk' && rights.isFacilityAdmin
              ? () => onNavigate('bedsManagement', { newWardType: 'nicu' })
              : undefined
          }
          onClose={() => setRegistering(false)}
        />
      )}
      {asked?.what === 'edit' && <BirthRegistrationDialog desk={desk} birth={asked.birth} onClose={close} />}
      {asked?.what === 'assign' && <AssignBirthStaffDialog birth={asked.birth} onClose={close} />}
      {asked?.what === 'discharge' && stay && (
        <NicuDischargeDialog
          admission={stay}
          clinicianId={idOf(user)}
          onDischarged={() => everybody.reload()}
          onClose={close}
        />
      )}
    </AdminDashboardShell>
  );
}
