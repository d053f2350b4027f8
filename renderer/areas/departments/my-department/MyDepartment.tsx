import { Button } from '@mantine/core';
import { IconArrowLeft } from '@tabler/icons-react';
import type { ReactNode } from 'react';
import { isOfflineError } from '#core/http/ApiError';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { Loaded } from '#ui/data/Loaded';
import { useKept } from '#ui/data/useKept';
import { mayLeave } from '#ui/dialogs/unsaved';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageHeader } from '#ui/page/PageHeader';
import type { ScreenProps } from '#ui/shell/screen';
import { useWayBack } from '#ui/shell/wayBack';
import type { MyDepartment as Department } from '../services/workspace/access';
import {
  DepartmentDashboardButton,
  DepartmentWorkspaceSwitchBar,
  useMyDepartments,
} from '../shared/DepartmentWorkspaceSwitchBar';
import type { EnrolledPatient } from '../shared/EnrolmentPanel';
import { DepartmentWorkspace } from '../workspace/DepartmentWorkspace';
import { DepartmentCards } from './DepartmentCards';

interface Opened {
  department: Department;
  inWorkspace: boolean;
}

interface MyDepartmentProps {
  user: StoredSessionUser;
  /** The dashboard on which it stands. */
  dashboard: 'doctor' | 'nurse';
  onOpenPatient: (patient: EnrolledPatient) => void;
  /** "The department you work in, and the patients assigned to you." */
  about: (department: string) => string;
  none: readonly [title: string, description: string];
  /** Whose patients the cards count. */
  officerId?: string;
  /** What opens with a card. */
  children: (department: Department) => ReactNode;
}

/** Opens a patient's whole record on the dashboard around. */
export const openPatientWith =
  ({ onNavigate }: Pick<ScreenProps, 'onNavigate'>) =>
  (patient: EnrolledPatient): void =>
    onNavigate('patientDetails', { ...patient });

/** The departments in which a clinician works: cards, and behind them the patients. */
export function MyDepartment(props: MyDepartmentProps) {
  const { user, dashboard, onOpenPatient, about, none, officerId, children } = props;
  const mine = useMyDepartments();
  // Whoever comes back from a patient's record finds the department open.
  const [open, setOpen] = useKept<Opened | undefined>('my department', undefined);
  const count = mine.data?.departments.length ?? 1;
  // A doctor without a department still reads "My Department"; a nurse may ask to join several.
  const plural = count > 1 || (count === 0 && dashboard === 'nurse') ? 's' : '';
  const back = async () => {
    if (await mayLeave()) setOpen(undefined);
  };
  useWayBack(open && (() => void back()));
  if (open)
    return (
      <>
        <Button
          variant="subtle"
          size="compact-sm"
          mb="xs"
          leftSection={<IconArrowLeft size={14} />}
          onClick={() => void back()}
        >
          My Department{plural}
        </Button>
        {open.inWorkspace ? (
          <DepartmentWorkspace departmentId={open.department._id} user={user} onOpenPatient={onOpenPatient} />
        ) : (
          children(open.department)
        )}
      </>
    );
  return (
    <>
      <PageHeader title={`My Department${plural}`} detail={about(`The department${plural}`)}>
        <DepartmentDashboardButton from={dashboard} of={mine} />
      </PageHeader>
      <Loaded
        from={mine}
        failed={
          isOfflineError(mine.error)
            ? `Your ${dashboard === 'doctor' ? 'department needs' : 'departments need'} a connection to the server.`
            : 'Your departments could not be loaded.'
        }
      >
        {({ departments }) =>
          departments.length === 0 ? (
            <EmptyState title={none[0]} description={none[1]} />
          ) : (
            <DepartmentCards
              departments={departments}
              officerId={officerId}
              onOpen={department => setOpen({ department, inWorkspace: false })}
              onWorkspace={department => setOpen({ department, inWorkspace: true })}
            />
          )
        }
      </Loaded>
      {(mine.data || mine.error) && (
        <DepartmentWorkspaceSwitchBar
          extrasOnly
          user={user}
          onOpen={id => {
            const department = mine.data?.requestable.find(({ _id }) => _id === id);
            if (department) setOpen({ department, inWorkspace: true });
          }}
        />
      )}
    </>
  );
}
