/*
 * Fits the tasks panel into a dashboard: it holds the open section and turns the panel's callbacks
 * into the dashboard's navigation.
 */
import { useState } from 'react';
import type { ScreenProps } from '#ui/shell/screen';
import type { TaskTarget } from '../shared/TaskDetailDrawer';
import { MyTasksPanel, type MyTasksSection } from './MyTasksPanel';

/** One's own tasks inside a role's dashboard. */
export function MyTasksView({
  user,
  onNavigate,
  targets,
}: ScreenProps & { targets?: readonly TaskTarget[] }) {
  // Kept here and not in the address or a store, so each new mount starts on the tasks.
  const [section, setSection] = useState<MyTasksSection>('tasks');
  return (
    <MyTasksPanel
      user={user}
      targets={targets}
      section={section}
      onSectionChange={setSection}
      onOpenPatient={(patientId, patientName) =>
        onNavigate('patientDetails', { _id: patientId, patientName })
      }
      onNavigate={(target, more) => onNavigate(target, more)}
    />
  );
}
