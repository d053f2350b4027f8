import { Text } from '@mantine/core';
import { counted } from '#core/display/counts';
import { formatPhoneForDisplay } from '#core/display/phones';
import { formatDay } from '#core/kit/dates';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { staffDisplayName } from '#ui/inputs/staffDirectory';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import { CONTACT_OUTCOMES } from '../record/recordWords';
import { departmentWorkspaceService } from '../services/departmentWorkspaceService';
import type { Defaulter } from '../services/workspace/enrolments';
import { Whereabouts } from '../shared/Whereabouts';
import { dueDay } from '../shared/workspaceRules';

interface DefaultersCardProps {
  departmentId: string;
  onSelect: (enrolment: { id: string }) => void;
}

const useDefaulters = (departmentId: string) =>
  useLoaded({
    choice: [departmentId],
    load: signal => departmentWorkspaceService.defaulters(departmentId, signal),
    changes: ['enrolments'],
  });

function lastContactText({ lastContactAt, lastContactOutcome }: Defaulter): string {
  if (!lastContactAt) return 'never';
  const outcome = CONTACT_OUTCOMES.label(lastContactOutcome).toLowerCase();
  return [formatDay(lastContactAt), outcome].filter(Boolean).join(', ');
}

/** Who was expected and did not come; nobody else calls them. */
export function DefaultersCard({ departmentId, onSelect }: DefaultersCardProps) {
  const defaulters = useDefaulters(departmentId);
  return (
    <PageCard title="Defaulters" count={defaulters.data?.patients.length} flush>
      <Loaded
        from={defaulters}
        failed="Who did not come could not be loaded."
        isEmpty={({ patients }) => patients.length === 0}
        empty="No defaulters."
      >
        {({ defaulterDays = 7, patients }) => (
          <>
            <Text size="sm" c="dimmed" px="md" py="xs">
              Follow-ups overdue by more than {defaulterDays} days.
            </Text>
            <Rows label="Defaulters" rows={patients} pageSize={6}>
              {each => (
                <Row
                  key={each.enrolmentId}
                  title={staffDisplayName(each)}
                  detail={
                    <>
                      {each.deptRegNo} ·{' '}
                      {formatPhoneForDisplay(each.phone, { fallback: 'No phone recorded' })}{' '}
                      <Whereabouts of={each} />
                    </>
                  }
                  onOpen={() => onSelect({ id: each.enrolmentId })}
                >
                  <span className="de-missed">
                    <em className="de-late">since {dueDay(each.oldestDueAt)}</em>
                    <small>
                      {counted(each.missedFollowUps ?? 1, 'follow-up')} overdue · last contact{' '}
                      {lastContactText(each)}
                    </small>
                  </span>
                </Row>
              )}
            </Rows>
          </>
        )}
      </Loaded>
    </PageCard>
  );
}
