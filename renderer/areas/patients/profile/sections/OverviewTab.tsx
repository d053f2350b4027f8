/*
 * Puts together the first tab of a patient's profile: the current encounter, a summary if there is
 * one, the current medicines and the recent visits. All of it is read from the one profile object
 * handed in, whose parts load separately, so much of the code decides what to show while some are
 * still on their way. OverviewTab holds the encounter card back until its sources are ready, and
 * EncounterCard then marks single facts that are still to come.
 */
import { Button, Skeleton } from '@mantine/core';
import { isCurrentMedicine } from '#areas/pharmacy/services/currentMedicines';
import { inCapitals } from '#core/kit/words';
import { InTurn } from '#ui/data/InTurn';
import { Loaded } from '#ui/data/Loaded';
import { areAllThere, useAllThere } from '#ui/data/useAllThere';
import { type Fact, FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { DataTable } from '#ui/table/DataTable';
import { countOfVisits, LoadedVisits } from '../../shared/record/LoadedVisits';
import { medicineColumns, visitColumns } from '../../shared/record/recordColumns';
import { splitProfileDateTime } from '../profileView';
import type { Profile } from '../useProfile';

const TYPE_WORDS = { IPD: 'Inpatient', OPD: 'Outpatient', ED: 'Emergency' } as const;

/**
 * Doubles as a signal: presenceOf returns it while a list is loading, and EncounterCard compares
 * against it to decide whether other facts may still arrive.
 */
const TO_COME = '…';

/** "Not in the hospital" is said only by who has seen the stays and the emergency visits. */
function presenceOf({ encounter, admissions, emergencies, view }: Profile): string {
  // A known encounter type settles the answer without a look at the lists.
  if (encounter.type) return TYPE_WORDS[encounter.type];
  // A list is unknown when it has no data and is not marked as waiting. If the admissions are
  // there but the emergencies failed, one unknown is left that is not loading, and the answer is
  // "Could not be loaded"; while it still loads, the answer is the dots.
  const unknown = [admissions, emergencies].filter(each => !each.waiting && each.data === undefined);
  if (unknown.length === 0) return view.besideMother || 'Not in the hospital';
  return unknown.some(each => each.loading) ? TO_COME : 'Could not be loaded';
}

/** Where the patient is now and who looks after them. */
function EncounterCard({ profile }: { profile: Profile }) {
  const { view, encounter, visits, visit, record, latest, admissions, emergencies } = profile;
  // The first row is taken as the last visit, so this relies on the rows coming newest first.
  const last = visits.data?.rows[0];
  const isHere = encounter.type !== undefined;
  const since = splitProfileDateTime((isHere && visit?.began) || last?.at?.toISOString());
  const presence = presenceOf(profile);
  // Each keeps its place until it is known, or those after it and the cards below would move.
  const stay = (value: string | undefined | false, isThere: boolean) =>
    value || (!isThere && (isHere || presence === TO_COME) && TO_COME);
  // An outpatient counts as placed at once, without waiting for the lists. For an inpatient whose
  // ward is missing, stay() gives the dots until all three lists are there and false afterwards.
  // For somebody known not to be in the hospital it gives false straight away.
  const isPlaced = encounter.type === 'OPD' || areAllThere(admissions, emergencies, visits);
  const isRead = areAllThere(record);
  const facts: Fact[] = [
    ['Type', presence],
    ['Status', inCapitals(view.visit.status) || (!isRead && TO_COME)],
    [isHere ? 'Since' : 'Last visit', [since.date, since.time].filter(Boolean).join(', ')],
    ['Department', stay(isHere && view.visit.department, isRead)],
    ['Ward', stay(visit?.ward, isPlaced)],
    ['Bed', stay(visit?.bed, isPlaced)],
    ['Doctor', stay(visit?.doctor, isPlaced)],
    ['Nurse', stay(isHere && view.visit.nurse, isRead)],
    ['Diagnosis', view.diagnosis || (!areAllThere(record, latest) && TO_COME)],
    ['Procedure', view.procedure],
    ['Past clinic', view.pastClinic],
  ];
  return (
    <PageCard title="Current encounter">
      <FactList facts={facts} />
    </PageCard>
  );
}

/**
 * Limits the rows of the table only; the count in the title is taken from the visits before they
 * are cut.
 */
const RECENT = 5;

/** What somebody who meets the patient for the first time has to know. */
export function OverviewTab({ profile, onTab }: { profile: Profile; onTab: (tab: string) => void }) {
  const { visits, medicines, view, record, latest, admissions, emergencies } = profile;
  // What turns out not to be known leaves its place to others, and the cards below would move up.
  const isEncounterKnown = useAllThere(record, latest, admissions, emergencies, visits);
  // Replaces the data and keeps the rest of the loading state. Without data this is undefined and
  // the card falls back to the medicines themselves, so that loading and failure still show. With
  // 8 orders of which 3 are current, the title counts 3; with none current, the list is empty but
  // present, and the "No current medicines" text applies.
  const current = medicines.data && {
    ...medicines,
    data: medicines.data.filter(order => isCurrentMedicine(order)),
  };
  // The tab is passed on to onTab as it stands, so 'medicines' and 'visits' below have to match
  // the names used by the owner of the tabs.
  const more = (tab: string, label: string) => (
    <Button size="xs" variant="subtle" onClick={() => onTab(tab)}>
      {label}
    </Button>
  );
  return (
    <>
      <InTurn
        ready={isEncounterKnown}
        placeholder={
          <PageCard title="Current encounter">
            <Skeleton height={94} />
          </PageCard>
        }
      >
        {() => <EncounterCard profile={profile} />}
      </InTurn>
      {view.aiSummary && <PageCard title="Summary">{view.aiSummary}</PageCard>}
      <PageCard
        title="Current medicines"
        count={current?.data.length}
        flush
        tools={more('medicines', 'All medicines')}
      >
        <Loaded
          from={current ?? medicines}
          also={[profile.safety]}
          failed="The medicines could not be loaded."
          empty={<p className="pfp-none">No current medicines</p>}
        >
          {rows => (
            <DataTable label="Current medicines" rows={rows} columns={medicineColumns(profile.safety)} />
          )}
        </Loaded>
      </PageCard>
      <PageCard
        title="Recent visits"
        count={countOfVisits(visits)}
        flush
        tools={more('visits', 'All visits')}
      >
        <LoadedVisits from={visits} empty={<p className="pfp-none">No visits yet</p>}>
          {rows => <DataTable label="Recent visits" rows={rows.slice(0, RECENT)} columns={visitColumns} />}
        </LoadedVisits>
      </PageCard>
    </>
  );
}
