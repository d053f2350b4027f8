import { TextInput } from '@mantine/core';
import { CounterBox } from './CounterBox';
import { PRESSURE_RANGES } from './gaugeRules';
import { TemperatureGauge } from './TemperatureGauge';
import { ValueGauge } from './ValueGauge';
import { type EntryType, VITAL_KINDS, type VitalsDraft, vitalFieldLabel } from './vitalsEntryRules';

interface VitalFieldProps {
  type: EntryType;
  draft: VitalsDraft;
  onChange: (part: Partial<VitalsDraft>) => void;
}

/** The control that fits the vital. */
export function VitalField({ type, draft, onChange }: VitalFieldProps) {
  const label = vitalFieldLabel(type);
  switch (type) {
    case 'sugar':
      return (
        <TextInput
          label={label}
          value={draft.sugar}
          onChange={event => onChange({ sugar: event.target.value })}
          inputMode="decimal"
          placeholder="e.g. 110"
          description="From 40 to 600 mg/dL"
          inputWrapperOrder={['label', 'input', 'description', 'error']}
          rightSection="mg/dL"
          rightSectionWidth={60}
          size="lg"
          data-autofocus
        />
      );
    case 'bp':
      return (
        <>
          <ValueGauge
            label="Systolic"
            first
            color="red"
            range={PRESSURE_RANGES.systolic}
            value={draft.systolic}
            onChange={systolic => onChange({ systolic })}
          />
          <ValueGauge
            label="Diastolic"
            color="blue"
            range={PRESSURE_RANGES.diastolic}
            value={draft.diastolic}
            onChange={diastolic => onChange({ diastolic })}
          />
        </>
      );
    case 'temperature':
      return (
        <TemperatureGauge
          value={draft.temperature}
          scale={draft.scale}
          onChange={(temperature, scale) => onChange({ temperature, scale })}
        />
      );
    default:
      return (
        <CounterBox
          key={type}
          label={label}
          unit={VITAL_KINDS.find(kind => kind.type === type)!.unit}
          vital={type}
          value={draft[type]}
          onChange={value => onChange({ [type]: value })}
        />
      );
  }
}
