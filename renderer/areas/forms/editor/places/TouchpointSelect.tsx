/*
 * Offers the touchpoints grouped by module, and marks or disables those that don't fit. Callers
 * deal with whole touchpoints, while the select knows only codes, so each pick is looked up again
 * before it is reported.
 */
import { Select } from '@mantine/core';
import type { BuilderTouchpoint } from '../../services/draftPlaces';
import type { FormBuilderMeta } from '../../services/formBuilding';
import { TOUCHPOINTS_WITHOUT_SCREEN } from '../../services/formPlaces';

interface TouchpointSelectProps {
  label: string;
  meta: FormBuilderMeta;
  /** Entries stay inside a department: only its own places can keep them there. */
  restricted: boolean;
  value: string | null;
  onChange: (point: BuilderTouchpoint) => void;
}

export const hasNoScreen = ({ code, onScreen }: Pick<BuilderTouchpoint, 'code' | 'onScreen'>): boolean =>
  !onScreen || TOUCHPOINTS_WITHOUT_SCREEN.has(code);

/**
 * The first match wins, so a place has one remark at most. Having no screen is only a warning: it
 * does not disable the option.
 */
function remark(point: BuilderTouchpoint, restricted: boolean): string {
  if (hasNoScreen(point)) return ' (no screen yet)';
  if (!point.allowed) return ' (not at your level)';
  return restricted && !point.departmentScoped ? ' (not by department)' : '';
}

/** The points of care, group by group. */
export function TouchpointSelect({ label, meta, restricted, value, onChange }: TouchpointSelectProps) {
  // A builder scoped to one department is offered department places only.
  const offered = meta.touchpoints.filter(point => !meta.scope || point.departmentScoped);
  const groups = [...new Set(offered.map(({ module }) => module))].map(group => ({
    group,
    items: offered
      .filter(({ module }) => module === group)
      .map(point => ({
        value: point.code,
        label: `${point.label}${remark(point, restricted)}`,
        disabled: !point.allowed || (restricted && !point.departmentScoped),
      })),
  }));
  const isKnown = offered.some(({ code }) => code === value);
  // A stored code that is not on offer gets an entry of its own, since the select could not show
  // it otherwise.
  const own = value && !isKnown ? [{ group: 'Now', items: [{ value, label: value }] }] : [];
  const hintOf = (code: string) => {
    const point = offered.find(each => each.code === code);
    if (point?.allowed && restricted && !point.departmentScoped)
      return 'This place is not run by a department, so it cannot keep entries inside one.';
    return point?.reason;
  };
  return (
    <Select
      size="xs"
      aria-label={label}
      placeholder="Choose a place…"
      allowDeselect={false}
      data={[...own, ...groups]}
      value={value}
      renderOption={({ option }) => <span title={hintOf(option.value)}>{option.label}</span>}
      onChange={code => {
        const point = offered.find(each => each.code === code);
        // Choosing the "Now" entry finds no point and so changes nothing.
        if (point) onChange(point);
      }}
    />
  );
}
