const underWay = new Set<Promise<unknown>>();

/** What has reached neither its server nor the queue goes with the window: only the platform can ask then. */
const holdWindow = (event: BeforeUnloadEvent) => event.preventDefault();

/** For what is being saved and is nowhere but on this page. */
export async function whileWindowIsHeld<T>(running: Promise<T>): Promise<T> {
  underWay.add(running);
  if (typeof window !== 'undefined') window.addEventListener('beforeunload', holdWindow);
  try {
    return await running;
  } finally {
    underWay.delete(running);
    if (underWay.size === 0 && typeof window !== 'undefined')
      window.removeEventListener('beforeunload', holdWindow);
  }
}

const SETTLING_MS = 15_000;

/**
 * Waits until what was saved on this page has reached its server or the queue. A page that goes before that takes
 * the save along.
 */
export async function writesSettled(): Promise<void> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const late = new Promise<void>(resolve => {
    timer = setTimeout(resolve, SETTLING_MS);
  });
  await Promise.race([Promise.allSettled([...underWay]), late]);
  clearTimeout(timer);
}
