import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { MUAC_STATUSES } from '#areas/registries/vocabulary';
import { type Fields, listOf } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import type { RecordBy } from '#core/kit/records';
import { Board, BoardSection, BoardTiles } from '#ui/board/Board';
import type { SpecialtyRegisterProps } from '../shared/clinicTypes';
import { At, BoardFrame } from './BoardFrame';
import { childOf, countsOf } from './boardRecords';
import { DOSE_STATUSES } from './boardWords';
import { ClientRow } from './ClientRow';

type Child = RecordBy<typeof childOf>;

const weights = ({ weightLoss }: Child) => weightLoss && `${weightLoss.fromKg} → ${weightLoss.toKg} kg`;

/** Children who miss a vaccine, don't get enough to eat, or have lost weight. */
export function ChildHealthBoard({ departmentId, officerId, onSelect }: SpecialtyRegisterProps) {
  return (
    <BoardFrame
      title="Child health"
      note="Children on this department's list. Malnutrition is judged by MUAC (6–59 months). Open a child without an immunisation schedule to create it."
      choice={[departmentId, officerId]}
      load={signal => departmentWorkspaceService.pediatricsBoard(departmentId, { officerId }, signal)}
    >
      {answer => {
        const count = countsOf(answer);
        const list = (name: string) => listOf<Fields>(answer[name]).map(childOf);
        const malnourished = list('malnutrition');
        const severe = malnourished.filter(({ muac }) => muac === 'sam').length;
        const doses = list('immunisationDue');
        const overdue = doses.filter(({ status }) => status === 'overdue').length;
        return (
          <>
            <BoardTiles
              tiles={[
                { label: 'Children', value: count('children') },
                { label: 'Under 5', value: count('under5') },
                { label: 'Vaccines overdue', value: count('vaccinesOverdue'), color: 'critical' },
                { label: 'Due in 2 weeks', value: count('dueThisFortnight') },
                { label: 'Up to date', value: count('upToDate') },
                { label: 'No schedule yet', value: count('noSchedule'), color: 'warning' },
                { label: 'SAM', value: count('sam'), color: MUAC_STATUSES.color('sam') },
                { label: 'MAM', value: count('mam'), color: MUAC_STATUSES.color('mam') },
                { label: 'Weight loss', value: count('weightLoss'), color: 'warning' },
                {
                  label: 'Not measured in 90 days (under 5)',
                  value: count('notMeasured90d'),
                  color: 'warning',
                },
              ]}
            />
            <Board>
              <BoardSection
                title="Malnutrition"
                color={MUAC_STATUSES.color(severe > 0 ? 'sam' : 'mam')}
                means={`${severe || 'none'} severe`}
                rows={malnourished}
              >
                {row => (
                  <ClientRow
                    key={row.enrolmentId}
                    of={row}
                    onSelect={onSelect}
                    color={MUAC_STATUSES.color(row.muac)}
                    aside={<At>{formatDay(row.muacAt)}</At>}
                    chips={
                      <span>
                        <MUAC_STATUSES.Badge of={row.muac} />
                        {row.muacCm !== undefined && ` MUAC ${row.muacCm} cm`}
                        {row.weightLoss && ` · weight ${weights(row)}`}
                      </span>
                    }
                  />
                )}
              </BoardSection>
              <BoardSection
                title="Immunisation due and overdue"
                color={DOSE_STATUSES.color(overdue > 0 ? 'overdue' : 'due')}
                means={overdue > 0 ? `${overdue} overdue` : undefined}
                rows={doses}
                empty="No doses due in the next two weeks."
              >
                {row => (
                  <ClientRow
                    key={row.scheduleId}
                    of={row}
                    onSelect={onSelect}
                    aside={<At>{formatDay(row.dueDate)}</At>}
                    chips={
                      <span>
                        <b>{row.vaccineName}</b> {row.doseNumber} <DOSE_STATUSES.Badge of={row.status} />
                      </span>
                    }
                  />
                )}
              </BoardSection>
              <BoardSection
                title="Weight loss since the last weighing"
                color="warning"
                rows={list('weightLoss')}
              >
                {row => (
                  <ClientRow
                    key={row.enrolmentId}
                    of={row}
                    onSelect={onSelect}
                    chips={<span>{weights(row)}</span>}
                  />
                )}
              </BoardSection>
              <BoardSection title="No immunisation schedule yet" rows={list('noSchedule')}>
                {row => (
                  <ClientRow
                    key={row.enrolmentId}
                    of={row}
                    onSelect={onSelect}
                    chips={<span>Open the child to create the schedule.</span>}
                  />
                )}
              </BoardSection>
            </Board>
          </>
        );
      }}
    </BoardFrame>
  );
}
