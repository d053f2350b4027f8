/*
 * Draws the row of buttons in the profile's header. Actions handed in by other areas are turned
 * into the same button shape as the fixed ones, and split into a pressing group before the divider
 * and an everyday group after the card and the forms. The component keeps no state: a click on an
 * area's action reports its id through onAction, while the fixed buttons call handlers of their
 * own.
 */
import { Button, type ButtonProps } from '@mantine/core';
import { IconFileCheck, IconId, IconPencil, IconUserPlus } from '@tabler/icons-react';
import type { ComponentType } from 'react';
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
  /** Not seen yet: what stands above would push them away. */
  later?: boolean;
  /** Those of other areas that the patient's situation allows. */
  actions?: readonly PatientAction[];
  hasDischargeSummary?: boolean;
  patientId?: string;
  patientGender?: string;
  dateOfBirth?: string;
  onAction: (id: string) => void;
  onDischargeSummary: () => void;
  onMedicalCard: () => void;
  /** Not for whoever changes nothing of the record but how to reach the patient. */
  onUpdateDoctor?: () => void;
  onEdit: () => void;
}

/** What desk and ward staff do from here: first what the patient's situation asks for, then the everyday. */
export function ProfileHeaderActions(props: ProfileHeaderActionsProps) {
  const { loading = false, actions = [], patientId, onAction } = props;
  // An action that does not say whether it is pressing counts as not pressing, so each one lands
  // in exactly one of the two groups.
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
  // Left out while loading, and the divider with them, because what the situation asks for is not
  // known yet; the card and the everyday buttons stand there disabled meanwhile.
  const pressing = loading ? [] : [...ofAreas(true), ...(props.hasDischargeSummary ? [summary] : [])];
  const card = { id: 'medicalCard', label: 'Health ID card', Icon: IconId, onClick: props.onMedicalCard };
  const everyday: HeadButton[] = [
    ...ofAreas(false),
    ...(props.onUpdateDoctor
      ? [{ id: 'updateDoctor', label: 'Assign staff', Icon: IconUserPlus, onClick: props.onUpdateDoctor }]
      : []),
    { id: 'edit', label: 'Edit', Icon: IconPencil, tone: { variant: 'filled' }, onClick: props.onEdit },
  ];
  // The menu needs an identifier; the non-null assertion on patientId below rests on this check.
  const hasForms = Boolean(patientId) && !loading;

  // The tone is spread after the default variant and so replaces it: "Edit" comes out filled, an
  // action with a colour light, and one without a tone keeps the default.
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
    <div className="pfp-actions" aria-busy={loading} data-later={props.later || undefined}>
      {pressing.map(button)}
      {pressing.length > 0 && <span className="pfp-divider" />}
      {button(card)}
      {hasForms && (
        <PrintFormsMenu
          patientId={patientId!}
          patientGender={props.patientGender}
          dateOfBirth={props.dateOfBirth}
        />
      )}
      {everyday.map(button)}
    </div>
  );
}
