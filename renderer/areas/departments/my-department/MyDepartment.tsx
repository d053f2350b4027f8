import { Button } from '@mantine/core';
import { IconArrowLeft } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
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
import type { AskedDepartment } from '../views';
import { DepartmentWorkspace } from '../workspace/DepartmentWorkspace';
import { DepartmentCards } from './DepartmentCards';

/** A department's patients for a clinician, or its whole workspace. */
type Opened = { department: Department } | { workspaceOf: string };

interface MyDepartmentProps {
  user: StoredSessionUser;
  /** The dashboard on which it stands. */
  dashboard: 'doctor' | 'nurse';
  /** What a notice leads to. */
  asked?: AskedDepartment;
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
  const { user, dashboard, asked = {}, onOpenPatient, about, none, officerId, children } = props;
  const mine = useMyDepartments();
  // Whoever comes back from a patient's record finds the department open.
  const [open, setOpen] = useKept<Opened | undefined>(
    'my department',
    undefined,
    asked.departmentId ? { workspaceOf: asked.departmentId } : undefined,
  );
  const [tab, setTab] = useState(asked.tab);
  const count = mine.data?.departments.length ?? 1;
  // A doctor without a department still reads "My Department"; a nurse may ask to join several.
  const plural = count > 1 || (count === 0 && dashboard === 'nurse') ? 's' : '';
  const back = async () => {
    if (!(await mayLeave())) return;
    setTab(undefined);
    setOpen(undefined);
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
        {'workspaceOf' in open ? (
          <DepartmentWorkspace
            departmentId={open.workspaceOf}
            user={user}
            initialTab={tab}
            onOpenPatient={onOpenPatient}
          />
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
              onOpen={department => setOpen({ department })}
              onWorkspace={({ _id }) => setOpen({ workspaceOf: _id })}
            />
          )
        }
      </Loaded>
      {(mine.data || mine.error) && (
        <DepartmentWorkspaceSwitchBar
          extrasOnly
          user={user}
          onOpen={workspaceOf => setOpen({ workspaceOf })}
        />
      )}
    </>
  );
}
