import { Group, SegmentedControl } from '@mantine/core';
import { NumberText } from '#ui/inputs/NumberText';
import { CounterBox } from './CounterBox';
import { PRESSURE_RANGES } from './gaugeRules';
import { TemperatureGauge } from './TemperatureGauge';
import { ValueGauge } from './ValueGauge';
import {
  beyondMeterText,
  type EntryType,
  type SugarUnit,
  sugarInUnit,
  VITAL_KINDS,
  type VitalsDraft,
  vitalFieldLabel,
} from './vitalsEntryRules';

interface VitalFieldProps {
  type: EntryType;
  draft: VitalsDraft;
  onChange: (part: Partial<VitalsDraft>) => void;
}

const SUGAR_UNITS: SugarUnit[] = ['mg/dL', 'mmol/L'];

/** The number in the unit of the meter, and beside it what the record will hold. */
function SugarField({
  label,
  draft,
  onChange,
}: Pick<VitalFieldProps, 'draft' | 'onChange'> & { label: string }) {
  const { sugar, sugarUnit: unit } = draft;
  const other = unit === 'mg/dL' ? 'mmol/L' : 'mg/dL';
  const beyond = beyondMeterText(sugar, unit);
  const inOther = sugar.trim() && sugarInUnit(sugar, unit, other);
  return (
    <Group align="start" wrap="nowrap" gap="sm">
      <NumberText
        label={label}
        flex={1}
        value={sugar}
        onChange={typed => onChange({ sugar: typed })}
        placeholder={unit === 'mg/dL' ? 'e.g. 110' : 'e.g. 6.1'}
        isTaken={beyond !== ''}
        description={
          beyond ||
          (inOther && inOther !== sugar
            ? `${inOther} ${other}`
            : unit === 'mg/dL'
              ? 'From 10 to 1000 mg/dL'
              : 'From 0.6 to 55 mmol/L')
        }
        inputWrapperOrder={['label', 'input', 'description', 'error']}
        rightSection={unit}
        rightSectionWidth={68}
        size="lg"
        data-autofocus
      />
      <SegmentedControl
        aria-label="Unit of blood sugar"
        data={SUGAR_UNITS}
        value={unit}
        // The number goes along: 5.5 must never become 5.5 mg/dL.
        onChange={next =>
          onChange({ sugarUnit: next as SugarUnit, sugar: sugarInUnit(sugar, unit, next as SugarUnit) })
        }
        mt={26}
      />
    </Group>
  );
}

/** The control that fits the vital. */
export function VitalField({ type, draft, onChange }: VitalFieldProps) {
  const label = vitalFieldLabel(type);
  switch (type) {
    case 'sugar':
      // The label must not name another unit than the field.
      return <SugarField label={label.replace('mg/dL', draft.sugarUnit)} draft={draft} onChange={onChange} />;
    case 'bp':
      return (
        <>
          <ValueGauge
            label="Systolic"
            first
            range={PRESSURE_RANGES.systolic}
            value={draft.systolic}
            onChange={systolic => onChange({ systolic })}
          />
          <ValueGauge
            label="Diastolic"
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
