import { Button, Stack, Text } from '@mantine/core';
import { IconLock } from '@tabler/icons-react';
import { useState } from 'react';
import {
  departmentWorkspaceService,
  getSupportFacility,
} from '#areas/departments/services/departmentWorkspaceService';
import { whereaboutsText } from '#areas/departments/services/workspace/whereabouts';
import { CONTACT_OUTCOMES } from '#areas/departments/vocabulary';
import { counted } from '#core/display/counts';
import { formatDay } from '#core/kit/dates';
import { capital } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { mayLeave } from '#ui/dialogs/unsaved';
import { PageCard } from '#ui/page/PageCard';
import { SearchBox } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { CellLines } from '#ui/table/CellLines';
import { patientColumn } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { useTableView } from '#ui/table/useTableView';
import { type HivBoard, type HivBoardClient, hivBoardOf } from '../services/hivRecords';
import { formatViralLoad } from '../services/viralLoad';
import type { SpecialtyRegisterProps } from '../shared/clinicTypes';
import { CASCADE_STEPS, daysLate, type Missing } from './cascadeSteps';
import { HivCascadeCard } from './HivCascadeCard';
import { HivMonthlyReturn } from './HivMonthlyReturn';
import { LogContact } from './LogContact';
import './hiv.css';

type Tab = 'cascade' | 'return';

/** How far the clinic's clients have come, and by name those who were lost on the way. */
export function HivRegister(props: SpecialtyRegisterProps) {
  if (getSupportFacility())
    return <Text>ART clinic records are confidential and are not shown in the support view.</Text>;
  return <Register {...props} />;
}

function Register(props: SpecialtyRegisterProps) {
  const { departmentId, officerId, user } = props;
  const [tab, setTab] = useKept<Tab>(`hiv ${departmentId}`, 'cascade');
  if (officerId) return <Cascade {...props} />;
  return (
    <Stack gap="md" align="stretch">
      <div className="hv-views">
        <ViewTabs
          label="ART clinic"
          value={tab}
          onChange={async next => (await mayLeave()) && setTab(next)}
          options={[
            { value: 'cascade', label: 'Clients' },
            { value: 'return', label: 'Monthly return' },
          ]}
        />
        <span className="hc-secret">
          <IconLock size={15} aria-hidden="true" /> Only members of this clinic see these clients
        </span>
      </div>
      {tab === 'cascade' ? (
        <Cascade {...props} />
      ) : (
        <HivMonthlyReturn departmentId={departmentId} user={user} />
      )}
    </Stack>
  );
}

const SIZE = 10;

const isHigh = ({ viralLoad }: HivBoardClient) => viralLoad?.category === 'not_suppressed';

const LATE = ['lost', 'noViralLoad', 'notSuppressed'];
/** For whom the days since then are told. */
const WAITING = [...LATE, 'notOnArt'];

const columnsOf = (missing: Missing | ''): Column<HivBoardClient>[] => [
  patientColumn(row => ({ ...row, mrn: row.deptRegNo || row.mrn }), {
    id: 'client',
    title: 'Client',
    sortable: false,
    width: 190,
  }),
  {
    id: 'since',
    title:
      missing === 'lost'
        ? 'Missed'
        : LATE.includes(missing)
          ? 'Due'
          : missing === 'early'
            ? 'On ART since'
            : missing === 'notOnArt'
              ? 'Enrolled'
              : 'Next appointment',
    sortable: false,
    width: WAITING.includes(missing) ? 180 : 150,
    cell: ({ since, nextAppointment, admission, lastSeenAt }) => {
      const day = missing === '' ? nextAppointment : since;
      if (!day) return '—';
      const late = daysLate(day);
      const isLate = WAITING.includes(missing) && late > 0;
      // Whoever lies here need not be looked for at home.
      const place = isLate && whereaboutsText({ admission, lastSeenAt, oldestDueAt: since });
      return (
        <CellLines>
          {isLate && <span className="hc-late">{counted(late, 'day')} ago</span>}
          {isLate ? <small>{formatDay(day)}</small> : formatDay(day)}
          {place && <Tag color="blue">{place}</Tag>}
        </CellLines>
      );
    },
  },
  {
    id: 'viralLoad',
    title: 'Copies/mL',
    sortable: false,
    whole: true,
    width: 115,
    cell: row => (
      <CellLines>
        {isHigh(row) ? (
          <b className="hc-late">{formatViralLoad(row.viralLoad).replace(' copies/mL', '')} ↑</b>
        ) : row.viralLoad ? (
          formatViralLoad(row.viralLoad).replace(' copies/mL', '')
        ) : (
          'None yet'
        )}
        {row.viralLoad && <small>{formatDay(row.viralLoad.sampleDate)}</small>}
      </CellLines>
    ),
  },
  {
    id: 'contact',
    title: 'Last contact',
    sortable: false,
    cell: row => (
      <CellLines>
        {row.lastContactAt
          ? `${formatDay(row.lastContactAt)}, ${CONTACT_OUTCOMES.label(row.lastContactOutcome).toLowerCase()}`
          : 'Never'}
        <small>{row.phone || 'No phone recorded'}</small>
      </CellLines>
    ),
  },
];
const COLUMNS = Object.fromEntries(
  (['', ...CASCADE_STEPS.flatMap(({ missing }) => missing ?? [])] as const).map(each => [
    each,
    columnsOf(each),
  ]),
) as Record<Missing | '', Column<HivBoardClient>[]>;

function Cascade({ departmentId, officerId, canEdit, onSelect }: SpecialtyRegisterProps) {
  const [missing, setMissing] = useKept<Missing | ''>(`hiv ${departmentId} step`, 'lost');
  const [calling, setCalling] = useState<HivBoardClient>();
  const view = useTableView({ name: `hiv ${departmentId}`, size: SIZE });
  const { page, search } = view.query;
  const board = useLoaded({
    choice: [departmentId, officerId],
    view: [...view.view, missing],
    load: async signal =>
      hivBoardOf(
        await departmentWorkspaceService.hivBoard(
          departmentId,
          { missing: missing || undefined, q: search, page, limit: SIZE, officerId },
          signal,
        ),
      ),
    changes: ['enrolments'],
  });
  const choose = (next: Missing | '') => {
    setMissing(next);
    view.toFirstPage();
  };
  const step = CASCADE_STEPS.find(each => each.missing === missing);
  const total = (found: HivBoard) => found.total ?? found.clients.length;
  const title = step?.missingLabel ?? 'all clients';
  return (
    <>
      <Loaded from={board} failed="The clients could not be loaded.">
        {found => (
          <div className="hc">
            <HivCascadeCard
              cohort={found.cohort}
              ltfuDays={found.ltfuDays}
              missing={found.missing}
              open={missing}
              onOpen={choose}
            />
            <PageCard
              title={capital(title)}
              count={total(found)}
              flush
              tools={
                <SearchBox
                  value={view.search}
                  onChange={view.setSearch}
                  placeholder="Name or number"
                  width={200}
                />
              }
            >
              <p className="hc-what">
                {missing === 'lost'
                  ? `More than ${found.ltfuDays} days after a missed appointment, the longest first.`
                  : (step?.what ?? 'Everybody who is in care here.')}{' '}
                {missing !== '' && (
                  <Button size="compact-xs" variant="subtle" onClick={() => choose('')}>
                    All clients
                  </Button>
                )}
              </p>
              <DataTable<HivBoardClient>
                {...view.table(total(found))}
                label={title}
                rows={found.clients}
                columns={COLUMNS[missing]}
                rowKey={row => row.enrolmentId}
                people
                critical={isHigh}
                onOpen={({ enrolmentId }) => enrolmentId && onSelect({ id: enrolmentId })}
                openLabel=""
                next={row =>
                  canEdit && missing !== '' && missing !== 'early'
                    ? { label: 'Log contact', onClick: () => setCalling(row) }
                    : undefined
                }
                empty="Nobody."
              />
            </PageCard>
          </div>
        )}
      </Loaded>
      {calling && (
        <LogContact
          departmentId={departmentId}
          client={calling}
          reload={board}
          onClose={() => setCalling(undefined)}
        />
      )}
    </>
  );
}
