/*
 * Lists the women a gynaecology clinic should call back: positive screens without treatment,
 * screening that is due, and family planning services that are due. The service's answer, narrowed
 * by department and officer, is read by name into tiles and into rows. Opening a row hands its
 * enrolment to onSelect. Below the lists, a line of tags shows how many use each method.
 */
import { Group } from '@mantine/core';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { asText, type Fields, listOf } from '#core/kit/answers';
import { dateOnly, formatDay, today } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { Board, BoardSection, BoardTiles } from '#ui/board/Board';
import type { SpecialtyRegisterProps } from '../shared/clinicTypes';
import { At, BoardFrame } from './BoardFrame';
import { countsOf, recallOf, shareText } from './boardRecords';
import { CYTOLOGY_RESULTS, DUE_LEVELS, SCREEN_RESULTS, SCREENING_METHODS } from './boardWords';
import { ClientRow } from './ClientRow';

/** Whom the clinic has to call back. */
export function GynaecologyRecallBoard({ departmentId, officerId, onSelect }: SpecialtyRegisterProps) {
  // The load depends on both the department and the officer, so both must be in the choice. If one
  // were left out, the board could go on showing the people of the former selection.
  return (
    <BoardFrame
      title="Recall"
      note="Cervical screening follows WHO screen-and-treat intervals; family-planning dates come from each method."
      choice={[departmentId, officerId]}
      load={signal => departmentWorkspaceService.gynecologyRecall(departmentId, { officerId }, signal)}
    >
      {answer => {
        // Coverage is built from two counts, the women screened and all those in the target group,
        // and their order matters to shareText.
        const count = countsOf(answer);
        // The three sections share one mapper, so a row has the same type in each, although a
        // section uses only some of its fields. Counts and lists don't always share a name: the
        // tile for family planning reads fpDue, and its section reads familyPlanningDue.
        const list = (name: string) => listOf<Fields>(answer[name]).map(recallOf);
        // Rows in the first section are marked late and critical without any test of a date,
        // because an untreated positive screen is urgent from the day it was taken. The method mix
        // is read straight from the answer and not through the row mapper; its method serves as
        // the key, so it has to be unique in that list.
        return (
          <>
            <BoardTiles
              tiles={[
                {
                  label: 'Screening coverage (30–49, 5 years)',
                  value: shareText(count('screenedInTarget'), count('targetWomen')),
                },
                { label: 'Screening due (30 days)', value: count('screeningDue') },
                { label: 'Screening overdue', value: count('screeningOverdue'), color: 'critical' },
                {
                  label: 'Positive, awaiting treatment',
                  value: count('positiveUntreated'),
                  color: 'critical',
                },
                { label: 'FP service due (7 days)', value: count('fpDue') },
                { label: 'FP lapsed', value: count('fpLapsed'), color: 'warning' },
                { label: 'Active FP users', value: count('activeFpUsers') },
              ]}
            />
            <Board>
              <BoardSection
                title="Positive screens awaiting treatment"
                color="critical"
                rows={list('positiveUntreated')}
              >
                {row => (
                  <ClientRow
                    key={row._id}
                    of={row}
                    onSelect={onSelect}
                    color="critical"
                    aside={<At isLate>screened {formatDay(row.screenedOn)}</At>}
                    chips={
                      <span>
                        {[
                          SCREENING_METHODS.label(row.method),
                          row.cytology && CYTOLOGY_RESULTS.label(row.cytology),
                        ]
                          .filter(Boolean)
                          .join(' · ')}{' '}
                        <Tag color="urgent">{SCREEN_RESULTS.label(row.result)}</Tag>
                      </span>
                    }
                  />
                )}
              </BoardSection>
              <BoardSection
                title="Screening due"
                color="warning"
                rows={list('screeningDue')}
                empty="No one is due in the next 30 days."
              >
                {row => {
                  // Cut down to the day, so that a time within today can't make a row look
                  // overdue.
                  const due = dateOnly(row.nextDueOn);
                  // Both sides are text, and comparing them gives the right order only while both
                  // are written year first with equal width. The test for empty text is needed
                  // because an empty string sorts before every date and would make a row without
                  // one overdue. A row due today isn't late yet; one due yesterday is.
                  const isLate = due !== '' && due < today();
                  // A row may come without an _id of its own, and the enrolment's id then stands
                  // in as its key.
                  return (
                    <ClientRow
                      key={row._id || row.enrolmentId}
                      of={row}
                      onSelect={onSelect}
                      aside={
                        <At isLate={isLate}>
                          {formatDay(due)}
                          {isLate && ' · overdue'}
                        </At>
                      }
                      chips={<span>{row.recallReason}</span>}
                    />
                  );
                }}
              </BoardSection>
              <BoardSection
                title="Family planning due"
                color="info"
                rows={list('familyPlanningDue')}
                empty="No services due in the next 7 days."
              >
                {row => (
                  <ClientRow
                    key={row._id}
                    of={row}
                    onSelect={onSelect}
                    aside={<At>{formatDay(row.nextDueOn)}</At>}
                    chips={
                      <span>
                        {row.label} {row.dueLevel && <DUE_LEVELS.Badge of={row.dueLevel} />}
                      </span>
                    }
                  />
                )}
              </BoardSection>
            </Board>
            <Group gap={6} mt="md" aria-label="Method mix">
              {listOf<Fields>(answer.methodMix).map(each => (
                <Tag key={asText(each.method)}>
                  {asText(each.label)} <b>{asText(each.total)}</b>
                </Tag>
              ))}
            </Group>
          </>
        );
      }}
    </BoardFrame>
  );
}
