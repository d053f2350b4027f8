import type { KeyboardEvent } from 'react';
import { type FieldPlace, fieldKey } from '../../services/reviewRules';

const CONTROLS = [
  'input:not([readonly], :disabled, [type="radio"])',
  'select:enabled',
  'textarea:not([readonly])',
];

const controlsIn = (list: ParentNode, holder: string) => [
  ...list.querySelectorAll<HTMLElement>(CONTROLS.map(control => `${holder} ${control}`).join()),
];

function focus(control: HTMLElement | undefined): boolean {
  control?.focus({ preventScroll: true });
  // With what is said about it.
  (control?.closest('[data-place]') ?? control)?.scrollIntoView({ block: 'nearest' });
  if (control instanceof HTMLInputElement && control.type !== 'checkbox') control.select();
  return control !== undefined;
}

const after = (controls: HTMLElement[], steps: 1 | -1) => {
  const at = controls.indexOf(document.activeElement as HTMLElement);
  return at < 0 ? undefined : controls[at + steps];
};

/** Goes to the first field behind the present one that needs correcting, from the last one to the first. */
export function focusNextProblem(list: HTMLElement | null): boolean {
  if (!list) return false;
  const wrong = controlsIn(list, '[data-problem]');
  const present = document.activeElement;
  const isBehind = (control: HTMLElement) =>
    present &&
    control !== present &&
    present.compareDocumentPosition(control) & Node.DOCUMENT_POSITION_FOLLOWING;
  const isInList = present !== null && list.contains(present);
  return focus((isInList ? wrong.find(isBehind) : undefined) ?? wrong[0]);
}

export function focusField(list: HTMLElement | null, place: FieldPlace): boolean {
  const field = list?.querySelector(`[data-place="${CSS.escape(fieldKey(place))}"]`);
  if (!field) return false;
  return focus(field.querySelector<HTMLElement>('input, select, textarea') ?? undefined);
}

/** Enter leads through the fields, as in a form on paper; in a longer text it begins a line. */
export function followEnter(event: KeyboardEvent<HTMLElement>): void {
  const { key, target, shiftKey, ctrlKey, nativeEvent } = event;
  if (key !== 'Enter' || nativeEvent.isComposing || !(target instanceof HTMLElement)) return;
  if (!target.matches('input, select, textarea') || (target.matches('textarea') && !ctrlKey)) return;
  if (!target.closest('[data-place]')) return;
  event.preventDefault();
  focus(after(controlsIn(event.currentTarget, '[data-place]'), shiftKey ? -1 : 1));
}
