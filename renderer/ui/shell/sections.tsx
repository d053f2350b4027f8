import { type ComponentType, useSyncExternalStore } from 'react';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { SkeletonRows } from '../data/SkeletonRows';
import { Awaited } from './screen';
import type { Navigate } from './views';

/** Parts that one subsystem has and another one shows, where each needs something of the other. */
interface Sections {
  /** Who came to their shifts, beside the facility's tasks. */
  shiftAttendance: { onNavigate: Navigate };
  /** One's own shifts, beside one's tasks. */
  myShifts: { user: StoredSessionUser };
  /** Another facility's department, to be read only. */
  departmentSupport: {
    facilityId: string;
    facilityName: string;
    departmentId: string;
    user: StoredSessionUser;
    onClose: () => void;
  };
}

const provided = new Map<string, ComponentType<never>>();
const watching = new Set<() => void>();
const watch = (tell: () => void) => {
  watching.add(tell);
  return () => void watching.delete(tell);
};

/** A subsystem gives its section in its `background.ts`, best as a `screen(…)`. */
export function provideSection<Name extends keyof Sections>(
  name: Name,
  Shown: ComponentType<Sections[Name]>,
): void {
  provided.set(name, Shown as ComponentType<never>);
  for (const tell of [...watching]) tell();
}

type SectionProps = { [Name in keyof Sections]: { of: Name } & Sections[Name] }[keyof Sections];

/** `<Section of="myShifts" user={user} />` */
export function Section({ of, ...props }: SectionProps) {
  const Shown = useSyncExternalStore(watch, () => provided.get(of)) as ComponentType<object> | undefined;
  return <Awaited fallback={<SkeletonRows />}>{Shown ? <Shown {...props} /> : <SkeletonRows />}</Awaited>;
}
