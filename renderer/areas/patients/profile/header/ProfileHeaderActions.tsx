import { Button, type ButtonProps } from '@mantine/core';
import {
  IconAmbulance,
  IconFileCheck,
  IconId,
  IconLogout2,
  IconPencil,
  IconPrinter,
  IconSend,
  IconUserPlus,
} from '@tabler/icons-react';
import { useLayoutEffect, useRef, useState } from 'react';
import { PrintFormsMenu } from '#areas/forms/shared/PrintFormsMenu';

type ActionKey =
  | 'triage'
  | 'discharge'
  | 'dischargeSummary'
  | 'medicalCard'
  | 'printForms'
  | 'refer'
  | 'updateDoctor'
  | 'edit';

interface ActionKind {
  label: string;
  Icon: typeof IconId;
  tone?: Pick<ButtonProps, 'variant' | 'color'>;
}

const KINDS: Record<ActionKey, ActionKind> = {
  triage: { label: 'Triage', Icon: IconAmbulance, tone: { variant: 'light', color: 'urgent' } },
  discharge: { label: 'Discharge', Icon: IconLogout2, tone: { variant: 'light', color: 'blue' } },
  dischargeSummary: { label: 'Discharge summary', Icon: IconFileCheck, tone: { variant: 'light' } },
  medicalCard: { label: 'Health ID card', Icon: IconId },
  printForms: { label: 'Print forms', Icon: IconPrinter },
  refer: { label: 'Refer', Icon: IconSend },
  updateDoctor: { label: 'Assign staff', Icon: IconUserPlus },
  edit: { label: 'Edit', Icon: IconPencil, tone: { variant: 'filled' } },
};

export interface ProfileHeaderActionsProps {
  loading?: boolean;
  isEdPatient?: boolean;
  canDischarge?: boolean;
  hasDischargeSummary?: boolean;
  canRefer?: boolean;
  patientId?: string;
  patientGender?: string;
  onTriage: () => void;
  onDischarge: () => void;
  onDischargeSummary: () => void;
  onMedicalCard: () => void;
  onRefer: () => void;
  onUpdateDoctor: () => void;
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
  const { loading = false, isEdPatient = false, canDischarge = false, canRefer = false, patientId } = props;
  const { hasDischargeSummary = false } = props;
  const handlers: Record<Exclude<ActionKey, 'printForms'>, () => void> = {
    triage: props.onTriage,
    discharge: props.onDischarge,
    dischargeSummary: props.onDischargeSummary,
    medicalCard: props.onMedicalCard,
    refer: props.onRefer,
    updateDoctor: props.onUpdateDoctor,
    edit: props.onEdit,
  };
  const chosen = (keys: [ActionKey, boolean][]) => keys.filter(([, isShown]) => isShown).map(([key]) => key);
  const situational = chosen([
    ['triage', !loading && isEdPatient],
    ['discharge', !loading && canDischarge],
    ['dischargeSummary', !loading && hasDischargeSummary],
  ]);
  const everyday = chosen([
    ['medicalCard', true],
    ['printForms', Boolean(patientId)],
    ['refer', canRefer],
    ['updateDoctor', true],
    ['edit', true],
  ]);
  const { bar, stacked } = useStacked([...situational, ...everyday, loading].join());

  const button = (key: ActionKey) => {
    const { label, Icon, tone } = KINDS[key];
    if (key === 'printForms' && patientId && !loading)
      return <PrintFormsMenu key={key} patientId={patientId} patientGender={props.patientGender} />;
    return (
      <Button
        key={key}
        data-action={key}
        variant="default"
        {...tone}
        leftSection={<Icon size={16} />}
        disabled={loading}
        title={loading ? 'Loading the patient record…' : undefined}
        onClick={key === 'printForms' ? undefined : handlers[key]}
      >
        {label}
      </Button>
    );
  };
  return (
    <div ref={bar} className="pfp-actions" data-stacked={stacked || undefined} aria-busy={loading}>
      {situational.map(button)}
      {situational.length > 0 && <span data-divider className="pfp-divider" />}
      {everyday.map(button)}
    </div>
  );
}
