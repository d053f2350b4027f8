import { Button, Group } from '@mantine/core';
import { IconFileText } from '@tabler/icons-react';
import { useKept } from '#ui/data/useKept';
import { ReportCenter, type ReportFilters } from '../centre/ReportCenter';
import { GOVERNMENT_FORM_IDS } from '../services/governmentReportsService';
import type { ReportTabProps } from './reportTabProps';

/** Every report of the facility, and its returns to the health department. */
export function FacilityReportsTab({ onOpenReport }: ReportTabProps) {
  const [filters, setFilters] = useKept<ReportFilters>('reports list', {});
  return (
    <>
      {/* A page of their own: under the page's 14 days somebody would send half a month. */}
      <Group justify="flex-end" mb="xs">
        <Button
          variant="default"
          leftSection={<IconFileText size={16} />}
          onClick={() => onOpenReport?.(GOVERNMENT_FORM_IDS[0]!)}
        >
          Monthly returns and government forms
        </Button>
      </Group>
      <ReportCenter
        onOpenUniversalReport={({ id }) => onOpenReport?.(id)}
        initialFilters={filters}
        onFiltersChange={setFilters}
      />
    </>
  );
}
