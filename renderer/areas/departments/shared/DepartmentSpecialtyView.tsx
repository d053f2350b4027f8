/*
 * Opens the clinical side of a department once the user's access to it is known. The access names
 * the specialty module, and that module picks one of two layouts: a register with an optional
 * patient list below, or a plain list with the patient beside it. Selections from register and
 * list run through one function, which sets the open patient and whether an entry is to be added
 * at once. The open patient is held by the side panel state in both layouts.
 */
import { Button, Stack, Text } from '@mantine/core';
import { IconArrowLeft } from '@tabler/icons-react';
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { SPECIALTY_REGISTERS } from '#areas/specialty/shared/clinicTables';
import type { SpecialtyRegisterSelection } from '#areas/specialty/shared/clinicTypes';
import { SpecialtyPanel } from '#areas/specialty/shared/SpecialtyPanel';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { InTurn } from '#ui/data/InTurn';
import { Loaded } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useLoaded } from '#ui/data/useLoaded';
import { keepRoom } from '#ui/page/cardRooms';
import { PageHeader } from '#ui/page/PageHeader';
import { useSidePanel, WithSidePanel } from '#ui/page/SidePanel';
import { Awaited } from '#ui/shell/screen';
import { departmentWorkspaceService } from '../services/departmentWorkspaceService';
import type { DepartmentAccess } from '../services/workspace/access';
import { SPECIALTY_MODULE_LABELS, takesNewPatients } from '../vocabulary';
import { DepartmentPatientsTable } from './DepartmentPatientsTable';
import { type EnrolledPatient, EnrolmentPanel } from './EnrolmentPanel';
import { usePatientList } from './usePatientList';
import { isSwitchedOff, mayEdit, mayEnrol } from './workspaceRules';

interface DepartmentSpecialtyViewProps {
  departmentId: string;
  user: StoredSessionUser;
  /** Only the patients of this case officer. */
  officerId?: string;
  /**
   * Handed on to the enrolment panel, which offers no button to the full profile without it.
   */
  onOpenPatient?: (patient: EnrolledPatient) => void;
}

/** The clinical face of a department: its clinic's register, and what the clinic keeps of each patient. */
export function DepartmentSpecialtyView(props: DepartmentSpecialtyViewProps) {
  const { departmentId } = props;
  const access = useLoaded({
    choice: [departmentId],
    load: signal => departmentWorkspaceService.myAccess(departmentId, signal),
  });
  // Another department or case officer gives another key, so the clinic starts afresh and no
  // patient opened under the old choice stays open. Without an officer the second half of the key
  // is just empty.
  return (
    <Loaded from={access} failed="The department could not be opened.">
      {found => <Clinic key={`${departmentId} ${props.officerId ?? ''}`} {...props} access={found} />}
    </Loaded>
  );
}

/**
 * Shown above the list when the module has no entry among the specialty registers.
 */
const NO_REGISTER =
  'This department records its clinical work on intake and assessment forms rather than a register. Select a patient to fill them in.';

/** Their boards name only those who need something: all others are opened from the list below. */
const BOARDS = [
  'general',
  'obstetrics',
  'gynecology',
  'pediatrics',
  'ophthalmology',
  'psychiatry',
  'ent',
  'surgery',
  'sti',
];

/** However slow its server is, a register that was here before pushes no list down when it comes. */
function RegisterRoom({ children }: { children: ReactNode }) {
  const room = useRef<HTMLDivElement>(null);
  // A layout effect runs before the browser paints, so the room is reserved before anybody sees
  // the page without it.
  useLayoutEffect(() => {
    const register = room.current;
    if (!register) return;
    // Has to come before the check below, which looks at the room set on the element. It returns
    // the function that ends the reservation, and that is handed to React as the cleanup.
    const leave = keepRoom(register, 'register');
    // On a first visit nobody knows how high it will be; most fill the screen.
    if (register.style.getPropertyValue('--ui-room') === '0px')
      register.style.setProperty('--ui-room', '80vh');
    return leave;
  }, []);
  return (
    <div ref={room} className="de-register">
      {children}
    </div>
  );
}

interface ClinicProps extends DepartmentSpecialtyViewProps {
  access: DepartmentAccess;
}

function Clinic({ departmentId, user, officerId, onOpenPatient, access }: ClinicProps) {
  const { specialtyModule, name } = access;
  // Empty for a module that has no register; the layouts below turn on this.
  const Register = SPECIALTY_REGISTERS[specialtyModule];
  const title = SPECIALTY_MODULE_LABELS.has(specialtyModule)
    ? SPECIALTY_MODULE_LABELS.label(specialtyModule)
    : 'Specialty';
  // The list is needed where it stands in for a register, and under those registers that name only
  // some of the patients.
  const hasList = !Register || BOARDS.includes(specialtyModule);
  // Hooks cannot be called conditionally, so `when` carries the condition instead.
  const list = usePatientList({ departmentId, officerId, when: hasList });
  const [isAdding, setIsAdding] = useState(false);
  // The panel is tied to the list only where the two stand side by side. With a register, the open
  // patient takes the place of the whole page.
  const panel = useSidePanel<{ _id: string }>(Register ? undefined : list);
  const { open } = panel;
  // A selection without an id changes nothing. A row of the list passes only its id, so `autoAdd`
  // is missing and the comparison gives false, which also resets a true left by an earlier choice
  // from the register.
  const select = (selection: SpecialtyRegisterSelection) => {
    if (!selection.id) return;
    setIsAdding(selection.autoAdd === true);
    panel.show({ _id: selection.id });
  };
  const canEdit = mayEdit(access, 'specialty');
  // Built once for both layouts, and false-like while nobody is open. The `key` gives each
  // enrolment a panel of its own, and a change inside the specialty panel reloads that enrolment.
  const patient = open && (
    <EnrolmentPanel
      key={open._id}
      departmentId={departmentId}
      enrolmentId={open._id}
      tab="specialty"
      onClose={panel.close}
      onOpenPatient={onOpenPatient}
    >
      {(enrolment, reload) => (
        <SpecialtyPanel
          departmentId={departmentId}
          enrolment={enrolment}
          canEdit={canEdit}
          user={user}
          specialtyModule={specialtyModule}
          autoAddTumour={isAdding}
          onChanged={() => void reload()}
        />
      )}
    </EnrolmentPanel>
  );
  // Empty parts are filtered out before joining, so a missing name leaves no stray dot at the
  // front.
  const header = (
    <PageHeader
      title={title}
      detail={[
        name,
        officerId
          ? 'your patients — select one to open their record'
          : "the department's clinical register — select a patient to open their record",
      ]
        .filter(Boolean)
        .join(' · ')}
    />
  );
  if (!Register)
    return (
      <>
        {header}
        <Text size="sm" c="dimmed" mb="sm">
          {NO_REGISTER}
        </Text>
        <WithSidePanel wide panel={patient}>
          <DepartmentPatientsTable of={list} onSelect={row => select({ id: row._id })} openId={open?._id} />
        </WithSidePanel>
      </>
    );
  // Register and list are unmounted while a patient is open; closing the panel brings them back.
  if (patient)
    return (
      <Stack gap="sm" align="stretch">
        <Button
          variant="subtle"
          size="compact-sm"
          style={{ alignSelf: 'flex-start' }}
          leftSection={<IconArrowLeft size={14} />}
          onClick={panel.close}
        >
          {title}
        </Button>
        {patient}
      </Stack>
    );
  // `canRegister` is false for everybody once the department is switched off. Otherwise it takes
  // the right to enrol, or the right to manage members while the state still takes new patients.
  return (
    <>
      {header}
      <Stack gap="md" align="stretch">
        <RegisterRoom>
          {/* The list below waits for it, also while its code is still loaded. */}
          <Awaited
            fallback={
              <InTurn ready={false} placeholder={<SkeletonRows />}>
                {() => null}
              </InTurn>
            }
          >
            <Register
              departmentId={departmentId}
              onSelect={select}
              canExport={access.export}
              user={user}
              officerId={officerId}
              canRegister={
                !isSwitchedOff(access.state) &&
                (mayEnrol(access) || (access.canManageMembers && takesNewPatients(access.state)))
              }
              canEdit={canEdit}
            />
          </Awaited>
        </RegisterRoom>
        {hasList && <DepartmentPatientsTable of={list} onSelect={row => select({ id: row._id })} />}
      </Stack>
    </>
  );
}
