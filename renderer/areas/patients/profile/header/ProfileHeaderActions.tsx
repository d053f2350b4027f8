import { Button, type ButtonProps } from '@mantine/core';
import { IconFileCheck, IconId, IconPencil, IconUserPlus } from '@tabler/icons-react';
import { type ComponentType, useLayoutEffect, useRef, useState } from 'react';
import { PrintFormsMenu } from '#areas/forms/shared/PrintFormsMenu';
import type { PatientAction } from '../../services/patientParts';

interface HeadButton {
  id: string;
  label: string;
  Icon: ComponentType<{ size?: number }>;
  tone?: Pick<ButtonProps, 'variant' | 'color'>;
  onClick: () => void;
}

export interface ProfileHeaderActionsProps {
  loading?: boolean;
  /** Those of other areas that the patient's situation allows. */
  actions?: readonly PatientAction[];
  hasDischargeSummary?: boolean;
  patientId?: string;
  patientGender?: string;
  onAction: (id: string) => void;
  onDischargeSummary: () => void;
  onMedicalCard: () => void;
  /** Not for whoever changes nothing of the record but how to reach the patient. */
  onUpdateDoctor?: () => void;
  onEdit: () => void;
}

const px = (text: string) => Number.parseFloat(text) || 0;

/** Room for the patient's name beside the buttons. */
const NAME_WIDTH = 300;

/** Whether the buttons leave too little of the row for whom they are about. */
function isTooWide(bar: HTMLElement): boolean {
  const row = bar.parentElement;
  if (!row) return false;
  const buttons = [...bar.children].filter(each => !each.hasAttribute('data-divider'));
  const widths = buttons.map(button => {
    const { marginLeft, marginRight } = getComputedStyle(button);
    return button.getBoundingClientRect().width + px(marginLeft) + px(marginRight);
  });
  const own = getComputedStyle(bar);
  const around = getComputedStyle(row);
  const needed = widths.reduce((sum, width) => sum + width, 0) + px(own.columnGap) * (buttons.length - 1);
  const room = row.clientWidth - px(around.paddingLeft) - px(around.paddingRight);
  return needed + px(around.columnGap) + NAME_WIDTH > room;
}

function useStacked(shown: string) {
  const bar = useRef<HTMLDivElement>(null);
  const [stacked, setStacked] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: other buttons need another width
  useLayoutEffect(() => {
    const row = bar.current?.parentElement;
    if (!row) return;
    const measure = () => bar.current && setStacked(isTooWide(bar.current));
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(row);
    return () => observer.disconnect();
  }, [shown]);
  return { bar, stacked };
}

/** What desk and ward staff do from here: first what the patient's situation asks for, then the everyday. */
export function ProfileHeaderActions(props: ProfileHeaderActionsProps) {
  const { loading = false, actions = [], patientId, onAction } = props;
  const ofAreas = (isPressing: boolean): HeadButton[] =>
    actions
      .filter(each => Boolean(each.isPressing) === isPressing)
      .map(({ id, label, Icon, color }) => ({
        id,
        label,
        Icon,
        onClick: () => onAction(id),
        tone: color ? { variant: 'light', color } : undefined,
      }));
  const summary: HeadButton = {
    id: 'dischargeSummary',
    label: 'Discharge summary',
    Icon: IconFileCheck,
    tone: { variant: 'light' },
    onClick: props.onDischargeSummary,
  };
  const pressing = loading ? [] : [...ofAreas(true), ...(props.hasDischargeSummary ? [summary] : [])];
  const card = { id: 'medicalCard', label: 'Health ID card', Icon: IconId, onClick: props.onMedicalCard };
  const everyday: HeadButton[] = [
    ...ofAreas(false),
    ...(props.onUpdateDoctor
      ? [{ id: 'updateDoctor', label: 'Assign staff', Icon: IconUserPlus, onClick: props.onUpdateDoctor }]
      : []),
    { id: 'edit', label: 'Edit', Icon: IconPencil, tone: { variant: 'filled' }, onClick: props.onEdit },
  ];
  const hasForms = Boolean(patientId) && !loading;
  const shown = [...pressing, ...everyday].map(({ id }) => id);
  const { bar, stacked } = useStacked([...shown, hasForms].join());

  const button = ({ id, label, Icon, tone, onClick }: HeadButton) => (
    <Button
      key={id}
      data-action={id}
      variant="default"
      {...tone}
      leftSection={<Icon size={16} />}
      disabled={loading}
      title={loading ? 'Loading the patient record…' : undefined}
      onClick={onClick}
    >
      {label}
    </Button>
  );
  return (
    <div ref={bar} className="pfp-actions" data-stacked={stacked || undefined} aria-busy={loading}>
      {pressing.map(button)}
      {pressing.length > 0 && <span data-divider className="pfp-divider" />}
      {button(card)}
      {hasForms && <PrintFormsMenu patientId={patientId!} patientGender={props.patientGender} />}
      {everyday.map(button)}
    </div>
  );
}
