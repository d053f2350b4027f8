import { Button, Menu } from '@mantine/core';
import { IconCheck, IconChevronDown } from '@tabler/icons-react';
import type { CSSProperties } from 'react';
import { EditableValue } from './EditableValue';
import { inScale, TEMPERATURE_RANGES, type TemperatureScale, temperatureColor } from './gaugeRules';
import { TickScale } from './TickScale';

const SCALES: [TemperatureScale, string][] = [
  ['F', 'Fahrenheit (°F)'],
  ['C', 'Celsius (°C)'],
];

interface TemperatureGaugeProps {
  value: number | null;
  scale: TemperatureScale;
  onChange: (value: number | null, scale: TemperatureScale) => void;
}

export function TemperatureGauge({ value, scale, onChange }: TemperatureGaugeProps) {
  const range = TEMPERATURE_RANGES[scale];
  const color = value === null ? 'gray' : temperatureColor(value, scale);
  const choose = (next: TemperatureScale) => {
    if (next !== scale) onChange(value === null ? null : inScale(value, next), next);
  };
  const field = { label: 'Temperature', unit: `°${scale}`, range, value };
  const take = (next: number | null) => onChange(next, scale);
  return (
    <div className="ve-gauge" style={{ '--ve-color': `var(--mantine-color-${color}-7)` } as CSSProperties}>
      <header>
        <span>Temperature (°{scale})</span>
        <Menu position="bottom-end">
          <Menu.Target>
            <Button variant="default" size="compact-sm" rightSection={<IconChevronDown size={14} />}>
              {SCALES.find(([code]) => code === scale)![1]}
            </Button>
          </Menu.Target>
          <Menu.Dropdown>
            {SCALES.map(([code, name]) => (
              <Menu.Item
                key={code}
                role="menuitemradio"
                aria-checked={code === scale}
                rightSection={code === scale && <IconCheck size={14} />}
                onClick={() => choose(code)}
              >
                {name}
              </Menu.Item>
            ))}
          </Menu.Dropdown>
        </Menu>
      </header>
      <TickScale {...field} onChange={take} pitch={10} isMajor={tick => tick % 5 === 0} />
      <EditableValue {...field} first key={scale} onChange={take} />
    </div>
  );
}
