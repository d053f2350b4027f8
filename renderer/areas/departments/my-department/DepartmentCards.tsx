/*
 * Lays out one card for each department and counts its active patients with a request of its own,
 * so one slow or failed count leaves the other cards usable. The list component passes its shared
 * props on to each card unchanged. A card reports two different choices to its parent, the
 * patients or the whole workspace, and opens nothing itself.
 */
import { Button, Paper, SimpleGrid, Text } from '@mantine/core';
import { counted } from '#core/display/counts';
import { useLoaded } from '#ui/data/useLoaded';
import { PersonAvatar } from '#ui/people/PersonAvatar';
import { departmentWorkspaceService } from '../services/departmentWorkspaceService';
import type { MyDepartment } from '../services/workspace/access';
import { DEPARTMENT_MODULE_STATES, SPECIALTY_MODULE_LABELS } from '../vocabulary';
import './my-department.css';

interface DepartmentCardsProps {
  departments: readonly MyDepartment[];
  /** The case officer whose patients are counted; without one all of the department. */
  officerId?: string;
  /**
   * Hands over the whole department, because MyDepartment keeps the object and gives it to its
   * children function.
   */
  onOpen: (department: MyDepartment) => void;
  /** Opens the workspace with all that the members do there. */
  onWorkspace: (department: MyDepartment) => void;
}

/** The departments in which somebody works, each with its patients. */
export const DepartmentCards = ({ departments, ...props }: DepartmentCardsProps) => (
  <SimpleGrid cols={{ base: 1, sm: 2, lg: 3 }} spacing="md" mb="lg">
    {departments.map(department => (
      <Card key={department._id} {...props} department={department} />
    ))}
  </SimpleGrid>
);

interface CardProps extends Omit<DepartmentCardsProps, 'departments'> {
  department: MyDepartment;
}

function Card({ department, officerId, onOpen, onWorkspace }: CardProps) {
  const { _id, name, state, specialtyModule } = department;
  // The officer is part of the choice beside the department, since the same department has a
  // different count for each officer.
  const count = useLoaded({
    choice: [_id, officerId],
    load: async signal => {
      // Only the number is wanted, so one row is asked for and the total beside it is read: 37
      // active patients come back as one row and a total of 37. An undefined officerId leaves the
      // count to the whole department.
      const query = { status: 'active', officerId, limit: 1 };
      const { total, rows } = await departmentWorkspaceService.listEnrolments(_id, query, signal);
      return total ?? rows.length;
    },
    changes: ['enrolments'],
  });
  // Compared with undefined so that a count of 0 is still written out. The dash stands both while
  // loading and after a failure; the title on the text tells the failure apart.
  const patients = count.data === undefined ? '—' : counted(count.data, 'patient');
  return (
    <Paper component="section" aria-label={name} className="my-card" withBorder radius="lg" p="md">
      <PersonAvatar name={name || '?'} size={40} />
      <div>
        <b>
          {name} {state && state !== 'enabled' && <DEPARTMENT_MODULE_STATES.Badge of={state} />}
        </b>
        <Text size="sm" c="dimmed">
          {SPECIALTY_MODULE_LABELS.has(specialtyModule)
            ? SPECIALTY_MODULE_LABELS.label(specialtyModule)
            : 'Department'}
        </Text>
        <Text size="sm" title={count.error ? 'Could not be loaded' : undefined}>
          {patients}
          {officerId && ' assigned to you'}
        </Text>
      </div>
      <footer>
        <Button size="xs" variant="light" aria-label={`Open ${name}`} onClick={() => onOpen(department)}>
          Open →
        </Button>
        <Button
          size="xs"
          variant="subtle"
          aria-label={`Department workspace of ${name}`}
          onClick={() => onWorkspace(department)}
        >
          Department workspace
        </Button>
      </footer>
    </Paper>
  );
}
