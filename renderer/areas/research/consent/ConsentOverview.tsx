/*
 * Shows the state of consent over all trials: the figures, the contacted candidates who have not
 * signed, and those who have to sign a newer form. Three loads feed it, the consent register, the
 * board and the list of trials. The trials become a map of reasons why recruitment is halted, and
 * together with the contact rules and the consents still waiting on this computer it decides which
 * tag a row gets and whether consent can be recorded from it. Recording itself happens on another
 * screen, to which the rows lead.
 */
import { Alert } from '@mantine/core';
import { useMemo } from 'react';
import { Tag } from '#ui/badges/Tag';
import { Below } from '#ui/data/Below';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { StatTiles } from '#ui/page/StatTiles';
import type { ScreenProps } from '#ui/shell/screen';
import { dayColumn } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { lineOf, noContactReason } from '../pipeline/candidateRules';
import type { Candidate, Consent } from '../services/researchRecords';
import { recruitmentHalt } from '../services/researchRules';
import { RESEARCH_CHANGES, researchService } from '../services/researchService';
import { useResearch } from '../shared/researchProfile';
import { useWaiting } from '../useWaiting';
import { ageAndSex, CONTACT_CHANNELS } from '../vocabulary';

/**
 * These need nothing but the candidate and so stay outside the component. The column on what holds
 * a candidate up is added inside, where the halts and waiting consents are known.
 */
const columns: Column<Candidate>[] = [
  { id: 'code', title: 'Study ID', value: each => each.studyCode },
  { id: 'trial', title: 'Trial', value: each => each.protocolNumber },
  { id: 'who', title: 'Age · sex', value: ageAndSex },
  {
    id: 'channel',
    title: 'Channel',
    // With `||` an empty label gives the dash too, not only a missing one.
    value: ({ contact }) => CONTACT_CHANNELS.label(contact?.channel) || '–',
  },
  { id: 'language', title: 'Language', value: ({ contact }) => contact?.language || '–' },
];

/**
 * The rows here are consents and not candidates: they carry the version and the day of the
 * signature that is out of date.
 */
const outdatedColumns: Column<Consent>[] = [
  { id: 'code', title: 'Study ID', value: each => each.studyCode },
  { id: 'trial', title: 'Trial', value: each => each.protocolNumber },
  { id: 'form', title: 'Signed form', value: each => each.formVersion },
  dayColumn('signed', 'Signed', each => each.consentedAt),
  {
    id: 'flagged',
    title: '',
    cell: each => each.reconsentFlagged && <Tag color="info">Flagged for next visit</Tag>,
  },
];

/** Who has been contacted and has not signed yet, and who has to sign a newer form, over all trials. */
export function ConsentOverview({ onNavigate }: ScreenProps) {
  const { can } = useResearch();
  const waiting = useWaiting();
  const register = useLoaded({ load: researchService.consentRegister, changes: RESEARCH_CHANGES });
  const board = useLoaded({
    // Withdrawn candidates are left out while loading, so the table and the count in its heading
    // start from the same list.
    load: async signal => (await researchService.board('', signal)).contacted.filter(each => !each.withdrawn),
    changes: RESEARCH_CHANGES,
  });
  // Loaded only for the reasons in `halts`; the list itself is not shown.
  const trials = useLoaded({
    load: signal => researchService.listStudies({}, signal),
    changes: RESEARCH_CHANGES,
  });
  // Trial id to the reason for its halt, with an empty value for a trial that has none. Before the
  // list is there, `new Map(undefined)` gives an empty map, so lookups work from the first render.
  // The memo keeps the same map between renders, without which the columns below would be rebuilt
  // each time.
  const halts = useMemo(
    () => new Map(trials.data?.map(trial => [trial._id, recruitmentHalt(trial)])),
    [trials.data],
  );
  // Decides on both the button in a row and the count in the heading. The count can therefore be
  // lower than the number of rows: of five candidates, one not to be contacted and one in a halted
  // trial leave three.
  const maySign = (candidate: Candidate) => !noContactReason(candidate) && !halts.get(candidate.studyId);
  // The reasons that concern somebody on the board, each text once. A trial without a halt gives
  // an empty list, which `flatMap` drops, and two candidates of the same halted trial lead to one
  // alert.
  const reasons = new Set(board.data?.flatMap(({ studyId }) => halts.get(studyId) ?? []));
  const { data } = register;
  // Tells the tiles a failure (null) from a load still under way (undefined). It is used only
  // while there is no data.
  const failed = register.error ? null : undefined;
  // Taken out of `waiting` so that the memo below can depend on `hasConsent` alone.
  const { hasConsent, isWithdrawn } = waiting;
  // Whoever has left signs nothing more, also where only this computer knows of it.
  const outdated = data?.outdated.filter(({ studyCode }) => !isWithdrawn(studyCode)) ?? [];
  // Rebuilt when the halts or `hasConsent` change, since the last column reads both.
  const shown = useMemo<Column<Candidate>[]>(
    () => [
      ...columns,
      {
        id: 'waits',
        title: '',
        // One tag at most, the weightiest first: a reason not to contact the candidate, then a
        // halted trial, then a consent waiting to be sent. A candidate with a consent waiting here
        // who may no longer be contacted shows the first alone.
        cell: candidate =>
          noContactReason(candidate) ? (
            <Tag color="critical">{lineOf(candidate)}</Tag>
          ) : halts.get(candidate.studyId) ? (
            <Tag color="warning">Trial takes nobody new</Tag>
          ) : (
            hasConsent(candidate._id) && <Tag color="warning">Consent waits on this computer</Tag>
          ),
      },
    ],
    [hasConsent, halts],
  );
  // A percentage of null shows a dash, while a loaded 0 shows "0%". The second table appears only
  // when somebody has to sign again. Its rows look at the permission and at consents waiting here,
  // but not at the halts, which are about taking in new people.
  return (
    <>
      <PageHeader
        title="Consent"
        detail="Consent is recorded against the approved form version and language. Open a trial's Consent tab for its records, versions and withdrawals."
      />
      <StatTiles
        tiles={[
          { label: 'Valid consents, all trials', value: data ? data.valid : failed },
          { label: 'Need the current form', value: data ? data.needsNewVersion : failed },
          { label: 'Withdrawn', value: data ? data.withdrawn : failed },
          {
            label: 'Agreed to research contact',
            value: data
              ? data.contactAgreedPercent === null
                ? '–'
                : `${data.contactAgreedPercent}%`
              : failed,
            detail: 'Of patients asked',
          },
        ]}
      />
      {[...reasons].map(reason => (
        <Alert key={reason} color="yellow" mb="md">
          {reason}
        </Alert>
      ))}
      <div className="rs-column">
        <PageCard title="Contacted and waiting for consent" flush count={board.data?.filter(maySign).length}>
          <Loaded from={board} failed="Who waits could not be loaded.">
            {rows => (
              <DataTable
                label="Contacted and waiting for consent"
                rows={rows}
                columns={shown}
                openLabel=""
                onOpen={({ _id }) => onNavigate('candidate', { candidateId: _id })}
                next={candidate =>
                  can('recordConsent') && !hasConsent(candidate._id) && maySign(candidate)
                    ? {
                        label: 'Record consent',
                        // Reached only with the permission, for a candidate who may sign, and when
                        // no consent of theirs is waiting on this computer, so that the same
                        // consent isn't taken down twice.
                        onClick: () => onNavigate('recordConsent', { candidateId: candidate._id }),
                      }
                    : undefined
                }
                empty="Nobody is waiting. Candidates appear here once they are moved to Contacted."
              />
            )}
          </Loaded>
        </PageCard>
        {outdated.length > 0 && (
          <Below of={[board]}>
            <PageCard title="Have to sign the current form" flush count={outdated.length}>
              <DataTable
                label="Have to sign the current form"
                rows={outdated}
                columns={outdatedColumns}
                openLabel=""
                onOpen={({ candidateId }) => onNavigate('candidate', { candidateId })}
                next={({ candidateId }) =>
                  can('recordConsent') && !hasConsent(candidateId)
                    ? { label: 'Record consent', onClick: () => onNavigate('recordConsent', { candidateId }) }
                    : undefined
                }
              />
            </PageCard>
          </Below>
        )}
      </div>
    </>
  );
}
