import { Button } from '@mantine/core';
import { IconDownload, IconPlus, IconScale } from '@tabler/icons-react';
import { useState } from 'react';
import { withDoctorTitle } from '#core/display/names';
import { asNumber, type Fields, isRecord } from '#core/kit/answers';
import { formatDateTime, formatDay } from '#core/kit/dates';
import { filterByFacility } from '#core/session/requestScope';
import { getFacilityId } from '#core/session/sessionStore';
import { Tag } from '#ui/badges/Tag';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { FactList } from '#ui/page/FactList';
import { SidePanel, useSidePanel, WithSidePanel } from '#ui/page/SidePanel';
import { ViewTabs } from '#ui/page/ViewTabs';
import { momentColumn, twoLines } from '#ui/table/columns';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { type RegisterQuery, useRegister } from '#ui/table/useRegister';
import { pharmacyService } from '../services/pharmacyService';
import { PHARMACY_PERIODS, type PharmacyPeriod } from '../vocabulary';
import { ExportRegisterDialog } from './ExportRegisterDialog';
import { PhysicalCountDialog } from './PhysicalCountDialog';
import { RegisterEntryDialog } from './RegisterEntryDialog';
import { CONTROLLED_MOVEMENTS, movementText, type RegisterEntryRow, registerEntryOf } from './registerRules';

type Row = RegisterEntryRow;

const columns: Column<Row>[] = [
  {
    id: 'medicine',
    title: 'Medicine',
    value: row => row.name || 'N/A',
    cell: twoLines(
      row => <b>{row.name || 'N/A'}</b>,
      row => row.batch && `Batch ${row.batch}`,
    ),
  },
  momentColumn('at', 'Date', row => row.date, { missing: 'N/A', width: 150 }),
  {
    id: 'movement',
    title: 'Movement',
    value: row => CONTROLLED_MOVEMENTS.label(row.movementType),
    cell: row => (
      <span className="cd-tags">
        <CONTROLLED_MOVEMENTS.Badge of={row.movementType} />
        {row.isVoided && (
          <Tag color="critical" title={row.voidReason}>
            Corrected
          </Tag>
        )}
        {row.correctsLogId && <Tag title="It takes the place of an earlier entry">Correction</Tag>}
      </span>
    ),
    width: 150,
  },
  {
    id: 'quantity',
    title: 'Quantity',
    value: movementText,
    cell: row => <span className={row.isVoided ? 'cd-void' : undefined}>{movementText(row)}</span>,
    align: 'right',
    width: 110,
  },
  { id: 'balance', title: 'Balance', value: row => row.runningBalance, width: 90 },
  {
    id: 'patient',
    title: 'Patient',
    value: row => row.patientName,
    cell: twoLines(
      row => row.patientName || '—',
      row => withDoctorTitle(row.prescriber),
    ),
  },
  {
    id: 'witness',
    title: 'Witness',
    value: row => row.witnessName,
    cell: twoLines(
      row => row.witnessName || '—',
      row => row.witnessName && (row.witnessVerified ? 'Signed in' : 'Not verified'),
    ),
  },
];

/** Beside an open entry, which tells the rest. */
const besideOpen = columns.filter(({ id }) => id !== 'patient' && id !== 'witness');

type Query = RegisterQuery<{ period: PharmacyPeriod }>;

async function load({ search, ...query }: Query, signal?: AbortSignal) {
  const typed = search?.trim();
  const page = await pharmacyService.getControlledLogs({ ...query, ...(typed && { search: typed }) }, signal);
  return { ...page, rows: filterByFacility<Fields>(page.rows, getFacilityId()).map(registerEntryOf) };
}

type Opened = 'new' | 'count' | 'export' | Row;

/** Every movement of what is kept under lock, each witnessed, with what should lie in the safe after it. */
export function ControlledDrugRegister({ onInvestigations }: { onInvestigations: () => void }) {
  const [period, setPeriod] = useKept<PharmacyPeriod>('pharmacy period', 'daily');
  const [opened, setOpened] = useState<Opened>();
  const register = useRegister({
    load,
    filters: { period },
    ordered: true,
    changes: ['controlled-logs', 'stock'],
  });
  const panel = useSidePanel(register);
  const summary = useLoaded({
    choice: [period],
    load: async signal => {
      const answer = await pharmacyService.getControlledLogsDashboard({ period }, signal);
      const meta = isRecord(answer.meta) ? answer.meta : {};
      return { ...answer, isCounted: meta.balanceDiscrepanciesAvailable !== false };
    },
    changes: ['controlled-logs'],
  });
  const figure = (name: string) => {
    const { data, error } = summary;
    return data ? (asNumber((data as Record<string, unknown>)[name]) ?? null) : error ? null : undefined;
  };
  const discrepancies = summary.data?.isCounted === false ? null : figure('balanceDiscrepancies');
  const reload = [register, summary];
  const close = () => setOpened(undefined);
  const open = panel.open && (register.rows.find(row => row.id === panel.open?.id) ?? panel.open);
  const edit = (row: Row) => ({ label: 'Edit', onClick: () => setOpened(row) });
  return (
    <>
      <WithSidePanel
        panel={
          open && (
            <EntryPanel
              key={open.id}
              row={open}
              onEdit={open.isVoided ? undefined : () => setOpened(open)}
              onClose={panel.close}
            />
          )
        }
      >
        <Register
          of={register}
          label="Register"
          columns={open ? besideOpen : columns}
          people
          search="Medicine, patient, batch or prescriber"
          tiles={[
            { label: 'Registers open', value: figure('registersOpen') },
            {
              label: 'Balance discrepancies',
              value: discrepancies,
              color: discrepancies ? 'critical' : undefined,
              onClick: onInvestigations,
            },
            { label: 'Wastage events', value: figure('wastageEvents') },
            { label: 'Entries today', value: figure('entriesToday') },
          ]}
          tools={
            <>
              <Button
                variant="default"
                leftSection={<IconDownload size={16} />}
                onClick={() => setOpened('export')}
              >
                Export
              </Button>
              <Button
                variant="default"
                leftSection={<IconScale size={16} />}
                onClick={() => setOpened('count')}
              >
                Physical count
              </Button>
              <Button leftSection={<IconPlus size={16} />} onClick={() => setOpened('new')}>
                New entry
              </Button>
            </>
          }
          onOpen={panel.show}
          openLabel=""
          openKey={open?.id}
          actions={row => [!row.isVoided && row.movementType !== 'adjustment' && edit(row)]}
          empty={period === 'daily' ? 'Nothing was entered today' : 'Nothing was entered in this period'}
        >
          <ViewTabs
            label="Period"
            options={PHARMACY_PERIODS}
            value={register.filters.period}
            onChange={next => {
              setPeriod(next);
              register.set({ period: next });
            }}
          />
        </Register>
      </WithSidePanel>
      {opened === 'new' && <RegisterEntryDialog reload={reload} onClose={close} />}
      {opened === 'count' && <PhysicalCountDialog reload={reload} onClose={close} />}
      {opened === 'export' && <ExportRegisterDialog onClose={close} />}
      {typeof opened === 'object' && (
        <RegisterEntryDialog key={opened.id} entry={opened} reload={reload} onClose={close} />
      )}
    </>
  );
}

interface EntryPanelProps {
  row: Row;
  /** Nothing for an entry that was corrected: its correction is edited. */
  onEdit?: () => void;
  onClose: () => void;
}

function EntryPanel({ row, onEdit, onClose }: EntryPanelProps) {
  const text = (name: string) => {
    const value = row.raw[name];
    return typeof value === 'string' || typeof value === 'number' ? value : undefined;
  };
  return (
    <SidePanel
      title={row.name || 'Register entry'}
      sub={formatDateTime(row.date)}
      onClose={onClose}
      foot={
        onEdit && row.movementType !== 'adjustment' ? (
          <Button variant="default" onClick={onEdit}>
            Edit or correct
          </Button>
        ) : undefined
      }
    >
      <FactList
        facts={[
          ['Movement', CONTROLLED_MOVEMENTS.label(row.movementType)],
          ['Quantity', movementText(row)],
          ['Balance after it', row.runningBalance?.toLocaleString('en')],
          ['Batch', row.batch],
          ['Expires', row.raw.expiryDate ? formatDay(String(row.raw.expiryDate).slice(0, 10)) : undefined],
          ['Location', text('stockLocation')],
          ['Patient', [row.patientName, text('patientId')].filter(Boolean).join(' · ')],
          ['Ward', [text('ward'), text('bedNo')].filter(Boolean).join(', ')],
          ['Diagnosis', text('diagnosis')],
          ['Prescriber', row.prescriber],
          ['Licence no.', text('licenseNo')],
          ['Department', text('department')],
          [
            'As prescribed',
            [text('dose'), text('frequency'), text('duration'), text('route')].filter(Boolean).join(', '),
          ],
          ['Entered by', text('enteredByName')],
          ['Witness', row.witnessName && `${row.witnessName}${row.witnessVerified ? '' : ' (not verified)'}`],
          ['Corrected because', row.voidReason, true],
          ['Reason for the correction', text('correctionReason'), true],
          ['Last completed by', text('amendedByName')],
        ]}
      />
    </SidePanel>
  );
}
