import { Text } from '@mantine/core';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { StatTiles } from '#ui/page/StatTiles';
import { departmentWorkspaceService } from '../services/departmentWorkspaceService';
import { RISK_LEVELS } from '../vocabulary';

const LEVELS = [...RISK_LEVELS.codes].reverse();

interface DepartmentRiskCardProps {
  departmentId: string;
  /** The level by which the list is filtered. */
  chosen: string;
  onChoose: (level: string) => void;
}

/** How many patients are at which risk; what could not be counted is not zero. */
export function DepartmentRiskCard({ departmentId, chosen, onChoose }: DepartmentRiskCardProps) {
  const counts = useLoaded({
    choice: [departmentId],
    load: signal =>
      Promise.all(
        LEVELS.map(risk =>
          departmentWorkspaceService
            .listEnrolments(departmentId, { risk, status: 'active', limit: 1 }, signal)
            .then(
              page => page.total ?? page.rows.length,
              () => null,
            ),
        ),
      ),
    changes: ['enrolments'],
  });
  return (
    <PageCard title="Risk across the department">
      <Text size="sm" c="dimmed" mb="sm">
        Active patients by risk level. Pick a patient to record their risk factors.
      </Text>
      <StatTiles
        most={4}
        tiles={LEVELS.map((level, index) => {
          const value = counts.data ? counts.data[index] : counts.error ? null : undefined;
          return {
            label: RISK_LEVELS.label(level),
            value,
            color: value ? RISK_LEVELS.color(level) : undefined,
            pressed: chosen === level,
            onClick: () => onChoose(chosen === level ? '' : level),
          };
        })}
      />
    </PageCard>
  );
}
