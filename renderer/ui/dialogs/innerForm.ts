/**
 * For the button that closes a form in the middle of a panel or a dialog, such as "Cancel": Escape presses it, and what
 * stands around the form stays open.
 */
export const LEAVES_FORM = { 'data-leaves-form': true } as const;

/** Whether a form is open inside, which Escape leaves first: the one with the focus, else the last one. */
export function leaveInnerForm(around: Element | null | undefined, { target }: Event): boolean {
  const buttons = [...(around?.querySelectorAll<HTMLElement>('[data-leaves-form]') ?? [])];
  const own = target instanceof Element ? target.closest('form') : null;
  const button = buttons.findLast(each => own?.contains(each)) ?? buttons.at(-1);
  button?.click();
  return button !== undefined;
}
