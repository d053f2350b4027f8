import { Button, Select, Stack } from '@mantine/core';
import { useMemo, useState } from 'react';
import type { Patient } from '#areas/patients/services/patient';
import { patientService } from '#areas/patients/services/patientService';
import { VitalTrends } from '#areas/patients/shared/trends/VitalTrends';
import type { VitalCard } from '#areas/patients/shared/trends/vitalChart';
import { TakeBackDialog } from '#areas/patients/shared/vitals/TakeBackDialog';
import { ageDaysOf, limitsNote } from '#core/clinical/vitalLimits';
import { formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { momentColumn } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { collectCriticalVitalEvents, type Reading, readingsOf } from './vitalReadings';

const columns: Column<Reading>[] = [
  momentColumn('at', 'Measured', reading => reading.time),
  { id: 'vital', title: 'Vital sign', value: reading => reading.card.label },
  { id: 'value', title: 'Value', value: reading => `${reading.text} ${reading.card.unit}`, whole: true },
  {
    id: 'status',
    title: 'Status',
    value: reading => reading.judged?.word,
    cell: reading =>
      reading.judged && (
        <Tag color={reading.judged.tone}>
          {reading.judged.arrow} {reading.judged.word}
        </Tag>
      ),
  },
  { id: 'note', title: 'Note', value: reading => reading.note },
  { id: 'by', title: 'By', value: reading => reading.by },
];

interface VitalsSectionProps {
  patientId: string;
  patient: Patient;
  /** Left out where nothing may be measured. */
  onAdd?: (tab: VitalCard['tab']) => void;
}

/** How the patient's vital signs went: the trend, and each reading of a day or only the critical ones. */
export function VitalsSection({ patientId, patient, onAdd }: VitalsSectionProps) {
  const [day, setDay] = useState<string | null>(null);
  const [isTakingBack, setIsTakingBack] = useState(false);
  const [kind, setKind] = useState<'all' | 'critical'>('all');
  const history = useLoaded({
    choice: [patientId],
    load: signal => patientService.getVitalsHistory(patientId, signal),
    changes: ['patient-vitals'],
  });
  const readings = useMemo(() => readingsOf(history.data, patient), [history.data, patient]);
  const critical = useMemo(() => collectCriticalVitalEvents(readings), [readings]);
  const days = [...new Set(readings.map(reading => reading.day))];
  const shown = (kind === 'critical' ? critical : readings).filter(reading => !day || reading.day === day);
  return (
    <Loaded from={history} failed="The vital signs could not be loaded." isEmpty={() => false}>
      {data => (
        <Stack gap="md">
          <PageCard title="Trend">
            <VitalTrends history={data} owner={patient} day={day} onAdd={onAdd} />
          </PageCard>
          <PageCard
            title="Readings"
            count={shown.length}
            flush
            tools={
              onAdd && (
                <Button variant="default" size="xs" onClick={() => setIsTakingBack(true)}>
                  Take back a reading
                </Button>
              )
            }
          >
            <Toolbar right={<small>{limitsNote(ageDaysOf(patient))}</small>}>
              <ViewTabs
                label="Readings"
                value={kind}
                onChange={setKind}
                options={[
                  { value: 'all', label: 'All' },
                  { value: 'critical', label: 'Critical', count: critical.length, color: 'critical' },
                ]}
              />
              <Select
                aria-label="Day"
                placeholder="Every day"
                clearable
                w={160}
                data={days.map(value => ({ value, label: formatDay(value, 'short') }))}
                value={day}
                onChange={setDay}
              />
            </Toolbar>
            <DataTable
              label="Readings"
              rows={shown}
              columns={columns}
              rowKey={reading => reading.id}
              critical={reading => reading.judged?.level === 'critical'}
              pageSize={15}
              empty={kind === 'critical' ? 'No critical readings' : 'No vitals recorded'}
            />
          </PageCard>
          {isTakingBack && <TakeBackDialog patient={patient} onClose={() => setIsTakingBack(false)} />}
        </Stack>
      )}
    </Loaded>
  );
}
