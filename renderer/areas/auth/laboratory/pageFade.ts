/** Eases the change between two pages; where the browser animates nothing, it happens at once. */
export function fadeIn(element: HTMLElement | null): void {
  element?.animate?.({ opacity: [0, 1] }, { duration: 250, easing: 'ease-out' });
}

/** Resolves when nothing is seen any more; cancelling the animation shows the element again. */
export async function fadeOut(element: HTMLElement | null): Promise<Animation | undefined> {
  const options = { duration: 180, easing: 'ease-out', fill: 'forwards' } as const;
  const fade = element?.animate?.({ opacity: [1, 0] }, options);
  await fade?.finished.catch(() => {});
  return fade;
}
