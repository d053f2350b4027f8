/*
 * Shows the eye clinic's figures as tiles, then three lists of patients: the surgery waiting list,
 * raised eye pressure, and severe visual impairment. One answer from the service feeds everything,
 * through small readers that pick a count or a list out of it by name. Rows go through a shared
 * mapper and are drawn as client rows, which pass the enrolment's id to onSelect when opened. An
 * answer that declares itself empty replaces the whole board with one sentence.
 */
import { Text } from '@mantine/core';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { counted } from '#core/display/counts';
import { asNumber, type Fields, inside, listOf } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { Board, BoardSection, BoardTiles } from '#ui/board/Board';
import type { SpecialtyRegisterProps } from '../shared/clinicTypes';
import { At, BoardFrame } from './BoardFrame';
import { countsOf, eyePatientOf } from './boardRecords';
import { IMPAIRMENTS, WAITLIST_STATUSES } from './boardWords';
import { ClientRow } from './ClientRow';

const NOTHING_KNOWN =
  'No eye examinations or operations are known of these patients, and they can’t be recorded here.';

/** Who waits for an operation, and whose sight is in danger. It is always that of the whole department. */
export function EyeCareBoard({ departmentId, onSelect }: SpecialtyRegisterProps) {
  // The service gets undefined where the officer's filter could go, and the choice holds the
  // department alone, so picking an officer elsewhere doesn't narrow these figures.
  return (
    <BoardFrame
      title="Eye care"
      isPageTitle
      note="Visual impairment follows WHO categories on presenting VA in the better eye; cataract outcomes on post-operative VA."
      choice={[departmentId]}
      load={signal => departmentWorkspaceService.eyeBoard(departmentId, undefined, signal)}
    >
      {answer => {
        // Only a literal true counts as empty. An answer without this flag still draws the board,
        // with whatever counts and lists it holds.
        if (answer.isEmpty === true) return <Text c="dimmed">{NOTHING_KNOWN}</Text>;
        const count = countsOf(answer);
        // The name is a plain string, so the compiler won't notice one that the answer doesn't
        // have. A name may serve twice: raisedIop is read as a count for its tile and as a list
        // for its section.
        const list = (name: string) => listOf<Fields>(answer[name]).map(eyePatientOf);
        // Kept apart from the other counts because it needs a percent sign. The tile tests for
        // undefined and not for falsiness, so a true 0 reads "0%" while a missing figure reads
        // "—".
        const good = asNumber(inside(answer.counts).goodOutcomePercent);
        // On the waiting list, a row without waitingDays reads as 0 days, and the date of the
        // operation follows the status only when the status is scheduled and a date is there. In
        // the pressure list each eye falls back to "—" on its own, so a patient with 28 on the
        // right and nothing on the left reads "R 28 · L — mmHg".
        return (
          <>
            <BoardTiles
              tiles={[
                { label: 'Waiting for surgery', value: count('waiting') },
                { label: 'Scheduled', value: count('scheduled') },
                { label: 'Urgent', value: count('urgent'), color: 'critical' },
                { label: 'Longest wait (days)', value: count('longestWaitDays') },
                { label: 'Raised IOP', value: count('raisedIop'), color: 'warning' },
                { label: 'Glaucoma suspects', value: count('glaucomaSuspects') },
                { label: 'Severe impairment / blind', value: count('severeOrBlind'), color: 'critical' },
                { label: 'Cataract operations (12 months)', value: count('cataractDone12m') },
                { label: 'Good outcome', value: good === undefined ? '—' : `${good}%` },
                { label: 'Awaiting post-op VA', value: count('awaitingPostOpVa') },
              ]}
            />
            <Board>
              <BoardSection
                title="Surgery waiting list"
                color="info"
                rows={list('waitlist')}
                empty="Nobody is waiting."
              >
                {row => (
                  <ClientRow
                    key={row._id}
                    of={row}
                    onSelect={onSelect}
                    color={row.priority === 'urgent' ? 'urgent' : undefined}
                    aside={
                      <At>
                        waiting {counted(row.waitingDays ?? 0, 'day')}
                        {row.preOpVa && ` · VA ${row.preOpVa}`}
                      </At>
                    }
                    chips={
                      <span>
                        <b>{row.procedureLabel}</b> · {row.eye}{' '}
                        {row.priority === 'urgent' && <Tag color="urgent">Urgent</Tag>}
                        <br />
                        {WAITLIST_STATUSES.label(row.status)}
                        {row.status === 'scheduled' && row.scheduledFor && ` ${formatDay(row.scheduledFor)}`}
                      </span>
                    }
                  />
                )}
              </BoardSection>
              <BoardSection title="Raised intraocular pressure" color="warning" rows={list('raisedIop')}>
                {row => (
                  <ClientRow
                    key={`iop-${row.enrolmentId}`}
                    of={row}
                    onSelect={onSelect}
                    aside={<At>{formatDay(row.examinedOn)}</At>}
                    chips={<span>{`R ${row.iopRight ?? '—'} · L ${row.iopLeft ?? '—'} mmHg`}</span>}
                  />
                )}
              </BoardSection>
              <BoardSection
                title="Severe visual impairment or blindness"
                color="critical"
                rows={list('visualImpairment')}
              >
                {row => (
                  <ClientRow
                    key={`vi-${row.enrolmentId}`}
                    of={row}
                    onSelect={onSelect}
                    aside={<At>{formatDay(row.examinedOn)}</At>}
                    chips={<IMPAIRMENTS.Badge of={row.impairment} />}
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
