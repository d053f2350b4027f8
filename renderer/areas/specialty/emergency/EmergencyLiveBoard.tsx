/*
 * Shows the patients who are in the emergency department now, with figures above them and dialogs
 * to register, triage or discharge them. Live loads one answer and hands it, with the current
 * minute, to Figures and Visits, so tiles and rows speak of the same moment. A button in a row
 * puts its visit into the state of Live, which then renders the matching dialog; a dialog that
 * succeeds reloads the board. With an officer given, the request and the wording narrow to that
 * officer's patients. WithMonthlyReturn places the board beside the monthly return.
 */
import { Button } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { mayReceive, mayTriage } from '#areas/emergency/services/emergencyRules';
import { TRIAGE_LEVELS } from '#areas/emergency/services/triageLevels';
import {
  EmergencyRegistrationModal,
  PatientDischargeModal,
  TriageAssessmentModal,
} from '#areas/emergency/shared/emergencyDialogs';
import { CriticalValues, LevelMark } from '#areas/emergency/shared/TriageLevels';
import { LEVELS, levelOf } from '#areas/emergency/vocabulary';
import { bedManagementLiveUpdates } from '#areas/inpatient/services/bedNews';
import { ConditionTag } from '#areas/patients/shared/ConditionTag';
import { lengthText } from '#core/display/lengths';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLive } from '#ui/data/useLive';
import { useLoaded } from '#ui/data/useLoaded';
import { useMinute } from '#ui/data/useMinute';
import { PageCard } from '#ui/page/PageCard';
import { type StatTile, StatTiles } from '#ui/page/StatTiles';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { patientAge, patientName } from '#ui/people/patientFacts';
import { CellLines } from '#ui/table/CellLines';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import type { SpecialtyRegisterProps } from '../shared/clinicTypes';
import { WithMonthlyReturn } from '../shared/WithMonthlyReturn';
import { EmergencyMonthlyReturn } from './EmergencyMonthlyReturn';
import {
  criticalValues,
  EMERGENCY_BOARDING_MINUTES,
  findVisits,
  isBoarding,
  isOvernight,
  ownCounts,
  stageText,
  waitingText,
} from './emergencyBoardRules';
import { type BoardVisit, type EmergencyBoardAnswer, emergencyBoardOf } from './emergencyRecords';
import { openEnrolment } from './openEnrolment';
import './emergency-board.css';

/** The emergency department as it is now, and its return of the month. */
export const EmergencyLiveBoard = (props: SpecialtyRegisterProps) => (
  <WithMonthlyReturn
    {...props}
    label="Live board"
    report={<EmergencyMonthlyReturn departmentId={props.departmentId} user={props.user} />}
  >
    <Live {...props} />
  </WithMonthlyReturn>
);

/**
 * One state for all three dialogs, so no two can be open together. Triage and leaving always carry
 * their visit; registering has none yet.
 */
type Opened = { what: 'register' } | { what: 'triage' | 'leave'; visit: BoardVisit };

/**
 * Rows are keyed by the visit and not by the patient.
 */
const idOf = ({ _id }: BoardVisit) => _id;

/**
 * Holds the loaded board and the open dialog. The triage dialog gets the visit's fields, but with
 * _id cleared and id set to the patient, while the visit's own id goes in separately as
 * emergencyVisitId. Mixing up the two ids would point the dialog at the wrong record.
 */
function Live({ departmentId, officerId, onSelect, user, ...rights }: SpecialtyRegisterProps) {
  // The department lets them in; what they may do to a patient follows from their work.
  const canReceive = mayReceive(user);
  // Both must agree: the right given by the department and the user's own work. Either one alone
  // hides the button.
  const canRegister = rights.canRegister && canReceive;
  // Decides whether Visits gets onOpen, and with it the column of actions.
  const canEdit = rights.canEdit && canReceive;
  const [opened, setOpened] = useState<Opened>();
  // The board is loaded anew each minute, 60,000 ms, besides the changes named here and the news
  // of beds below. The officer is part of the choice as well as of the request, since the answer
  // differs with it.
  const board = useLoaded({
    choice: [departmentId, officerId],
    load: async signal =>
      emergencyBoardOf(await departmentWorkspaceService.emergencyBoard(departmentId, { officerId }, signal)),
    changes: ['emergency', 'patients', 'admissions', 'enrolments'],
    every: 60_000,
  });
  // Whoever gets a bed leaves the board at once.
  useLive(bedManagementLiveUpdates, { refresh: board.reload });
  // The promise of the reload is dropped on purpose, so that the dialogs get a plain callback that
  // returns nothing.
  const changed = () => void board.reload();
  const close = () => setOpened(undefined);
  // Taken once and passed down: the boarding tile and the tags in the rows are worked out from the
  // same time in milliseconds and cannot disagree within one render.
  const now = useMinute().getTime();
  return (
    <section aria-label="Emergency department — live board">
      <div className="eb-head">
        <div>
          <h2>Emergency department — live board</h2>
          {board.data && <p>{targetsText(board.data, Boolean(officerId))}</p>}
        </div>
        {canRegister && (
          <Button leftSection={<IconPlus size={16} />} onClick={() => setOpened({ what: 'register' })}>
            Register walk-in
          </Button>
        )}
      </div>
      <Loaded from={board} failed="The board could not be loaded.">
        {found => (
          <>
            <Figures of={found} now={now} isOfficers={Boolean(officerId)} />
            <PageCard flush>
              <Visits
                of={found}
                now={now}
                onSelect={onSelect}
                onOpen={canEdit ? setOpened : undefined}
                canTriage={mayTriage(user)}
                isOfficers={Boolean(officerId)}
              />
            </PageCard>
          </>
        )}
      </Loaded>
      {opened?.what === 'register' && (
        <EmergencyRegistrationModal
          onEmergencyAdded={changed}
          onClose={() => {
            // Closing this dialog reloads the board even when nobody was added. The other two
            // reload only through their success callbacks.
            close();
            changed();
          }}
        />
      )}
      {opened?.what === 'triage' && (
        <TriageAssessmentModal
          patient={{
            ...opened.visit,
            _id: undefined,
            id: opened.visit.patientId,
            name: patientName(opened.visit),
          }}
          emergencyVisitId={opened.visit._id}
          onSuccess={changed}
          onClose={close}
        />
      )}
      {opened?.what === 'leave' && (
        <PatientDischargeModal
          patient={{
            type: 'ED',
            emergencyVisitId: opened.visit._id,
            patientUUID: opened.visit.patientId,
            name: patientName(opened.visit),
            arrivalDate: opened.visit.arrivalDate,
            // Two of one name are told apart by these.
            mrn: opened.visit.mrn,
            gender: opened.visit.gender,
            dateOfBirth: opened.visit.dateOfBirth,
          }}
          onDischarged={changed}
          onClose={close}
        />
      )}
    </section>
  );
}

/**
 * The treatment targets follow the order of LEVELS. Targets of 0, 10 and none would read "0 / 10 /
 * —": a target of 0 minutes is a real one, so only a lacking one becomes a dash.
 */
function targetsText({ target }: EmergencyBoardAnswer, isOfficers: boolean): string {
  const levels = LEVELS.map(({ code }) => target(code) ?? '—').join(' / ');
  return `${isOfficers ? 'Your patients' : 'Everyone'} in the ED now, most urgent first. Targets (min): triage ${target('triage') ?? '—'}; treatment ${levels} by level.`;
}

/**
 * A priority that levelOf does not know falls back to the given label, then to "Not triaged".
 * TRIAGE_LEVELS must have a "level_" key for whatever levelOf returns, since the lookup is
 * asserted and not checked.
 */
const Level = ({ priority, label = '' }: { priority: string; label?: string }) => {
  const level = levelOf(priority);
  return level ? <LevelMark level={level} word={TRIAGE_LEVELS[`level_${level}`]!} /> : label || 'Not triaged';
};

/**
 * The time is in milliseconds, as Live takes it from useMinute.
 */
interface FiguresProps {
  of: EmergencyBoardAnswer;
  now: number;
  isOfficers: boolean;
}

/**
 * Draws on three sources: count for the present, week for the last seven days, and ownCounts for
 * what is worked out here from the visits themselves.
 */
function Figures({ of: { count, week, visits }, now, isOfficers }: FiguresProps) {
  // Needs the time because a visit can pass the boarding limit without any new answer from the
  // server; the next minute then counts it.
  const own = ownCounts(visits, now);
  // No median is a dash and not 0, since 0 minutes would claim that patients were seen at once.
  const median = (name: string) => {
    const minutes = week(name);
    return minutes === undefined ? '—' : lengthText(minutes);
  };
  // Kept undefined when lacking, so that a true share of 0 still shows as "0%".
  const share = week('treatedWithinTargetPercent');
  // For plain counts a lacking figure does mean 0, unlike the medians and the share. Tiles then
  // takes the colour off a 0, so "Past target" is red only from 1 on. The longest wait is shown as
  // text, and its colour is therefore chosen by its minutes: exactly the boarding limit is still
  // plain, one minute more is critical.
  const figure = (name: string) => count(name) ?? 0;
  return (
    <div className="eb-figures">
      <h3>Right now</h3>
      <Tiles
        tiles={[
          { label: 'In the department', value: figure('inDepartment') },
          { label: 'Awaiting triage', value: figure('awaitingTriage'), color: 'warning' },
          { label: 'Awaiting treatment', value: figure('awaitingTreatment') },
          { label: 'Past target', value: figure('breached'), color: 'critical' },
          { label: 'Cat-2 breaches', value: own.level2Breaches, color: 'critical' },
          { label: 'Critical / Cat 1', value: figure('critical'), color: 'critical' },
          { label: 'Boarding > 24 hr', value: own.boarding, color: 'critical' },
          {
            label: 'Longest wait',
            value: lengthText(own.longestWait),
            color: own.longestWait > EMERGENCY_BOARDING_MINUTES ? 'critical' : undefined,
          },
        ]}
      />
      <h3>{isOfficers ? 'Last 7 days · your patients' : 'Last 7 days'}</h3>
      <Tiles
        tiles={[
          { label: 'Door to triage (median)', value: median('medianDoorToTriage') },
          { label: 'Triage to treatment (median)', value: median('medianTriageToTreatment') },
          { label: 'Treated within target', value: share === undefined ? '—' : `${share}%` },
          { label: 'Left without treatment', value: week('leftWithoutTreatment') ?? 0, color: 'warning' },
          { label: 'Overnight in A&E', value: own.overnight },
        ]}
      />
    </div>
  );
}

/** In one row each: the patients begin high on the screen. */
const Tiles = ({ tiles }: { tiles: readonly StatTile[] }) => (
  <StatTiles
    flat
    tiles={tiles.map(({ color, ...tile }) => ({ ...tile, color: tile.value ? color : undefined }))}
  />
);

/** "34y"; small children count in months, as everywhere. */
const yearsOrLess = (row: BoardVisit) => (Number(row.age) > 1 ? `${row.age}y` : patientAge(row));

/**
 * Without onOpen the table is for reading only: the column of actions is left out altogether. The
 * right to triage matters only when onOpen is there.
 */
interface VisitsProps {
  of: EmergencyBoardAnswer;
  now: number;
  onSelect: SpecialtyRegisterProps['onSelect'];
  onOpen?: (opened: Opened) => void;
  canTriage: boolean;
  /** Others may be there, whom this view does not show. */
  isOfficers: boolean;
}

/**
 * The search lives here and narrows only the rows. The totals by level above the table come from
 * byLevel and go on counting the whole board.
 */
function Visits({ of: { visits, byLevel }, now, onSelect, onOpen, canTriage, isOfficers }: VisitsProps) {
  const none = isOfficers
    ? 'None of your patients is in the emergency department.'
    : 'No one in the emergency department.';
  const [search, setSearch] = useState('');
  // Blanks alone are no search, so an empty board then says that nobody is there and not that
  // nothing matches.
  const isSearched = search.trim() !== '';
  // No column can be sorted: the board promises the most urgent first, and sorting by name would
  // bury them.
  const columns: Column<BoardVisit>[] = [
    {
      id: 'level',
      title: 'Triage',
      sortable: false,
      width: 220,
      // Warnings of suicide come before the critical values in one list. The same criticalValues
      // also marks the whole row as critical further down, so cell and row agree.
      cell: row => (
        <CellLines>
          <span>
            <Level priority={row.priority} label={row.levelLabel} />
          </span>
          <CriticalValues of={[...row.suicideWarnings, ...criticalValues(row)]} />
        </CellLines>
      ),
    },
    {
      id: 'patient',
      title: 'Patient',
      sortable: false,
      // An age of 34 gives "34y"; an age of 1, or one that is no number, goes to patientAge
      // instead. Lacking parts are filtered out, so no stray dots remain between the others.
      cell: row => (
        <CellLines>
          <b>{patientName(row)}</b>
          <small>{[yearsOrLess(row), row.gender, row.visitNumber].filter(Boolean).join(' · ')}</small>
        </CellLines>
      ),
    },
    {
      id: 'complaint',
      title: 'Complaint',
      sortable: false,
      // The condition is tagged only when critical, which keeps the tag rare enough to be noticed.
      cell: row => (
        <CellLines>
          {row.chiefComplaint || '—'}
          {row.condition === 'critical' && (
            <span>
              <ConditionTag of={row} />
            </span>
          )}
        </CellLines>
      ),
    },
    {
      id: 'stage',
      title: 'Stage',
      sortable: false,
      width: 170,
      // The stage of the wait goes before the visit's status, which serves when there is no wait.
      // Boarding is asked first, so a visit that is both boarding and overnight gets only the
      // boarding tag.
      cell: row => (
        <CellLines>
          {stageText(row.wait?.stage || row.status)}
          {isBoarding(row, now) ? (
            <span>
              <Tag color="critical">Boarding &gt;24h</Tag>
            </span>
          ) : (
            isOvernight(row) && (
              <span>
                <Tag>Overnight</Tag>
              </span>
            )
          )}
        </CellLines>
      ),
    },
    {
      id: 'waiting',
      title: 'Waiting',
      sortable: false,
      width: 160,
      // Whether the wait is late is read from the answer's own flag and not worked out here.
      cell: row => (
        <CellLines>
          <span className={row.wait?.breached ? 'eb-late' : undefined}>{waitingText(row)}</span>
        </CellLines>
      ),
    },
    ...(onOpen
      ? [
          {
            id: 'actions',
            title: 'Actions',
            sortable: false,
            width: 216,
            // A triage time turns the first button into "Re-triage" and makes it paler, so those
            // still to be triaged stand out. The spoken labels name the patient, as the same words
            // repeat in each row.
            cell: (row: BoardVisit) => (
              <span className="eb-steps">
                {canTriage && (
                  <Button
                    size="compact-sm"
                    variant={row.triageTime ? 'light' : 'filled'}
                    aria-label={`${row.triageTime ? 'Re-triage' : 'Triage'} ${patientName(row)}`}
                    onClick={() => onOpen({ what: 'triage', visit: row })}
                  >
                    {row.triageTime ? 'Re-triage' : 'Triage'}
                  </Button>
                )}
                <Button
                  size="compact-sm"
                  variant="default"
                  aria-label={`Disposition of ${patientName(row)}`}
                  onClick={() => onOpen({ what: 'leave', visit: row })}
                >
                  Disposition
                </Button>
              </span>
            ),
          } satisfies Column<BoardVisit>,
        ]
      : []),
  ];
  // The search box gets the text as typed, blanks included, and findVisits the same. A row is
  // critical when it is boarding or has critical values.
  return (
    <>
      <Toolbar
        right={
          <SearchBox
            value={search}
            onChange={setSearch}
            placeholder="Search by name, complaint or visit number…"
            width={340}
          />
        }
      >
        <div className="eb-levels">
          {byLevel.map(({ priority, label, total }) => (
            <span key={priority}>
              <Level priority={priority} label={label} /> <b>{total}</b>
            </span>
          ))}
        </div>
      </Toolbar>
      <DataTable<BoardVisit>
        label="Emergency department"
        people
        rows={findVisits(visits, search)}
        columns={columns}
        rowKey={idOf}
        critical={row => isBoarding(row, now) || criticalValues(row).length > 0}
        filtered={isSearched}
        onClearFilters={() => setSearch('')}
        empty={isSearched ? 'No patients match your search.' : none}
        onOpen={row => openEnrolment(row, onSelect)}
        openLabel=""
      />
    </>
  );
}
