import type { ComponentType } from 'react';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { type Provided, provided } from '../data/provided';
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

const sections: { [Name in keyof Sections]: Provided<ComponentType<Sections[Name]>> } = {
  shiftAttendance: provided(),
  myShifts: provided(),
  departmentSupport: provided(),
};

/** A subsystem gives its section in its `background.ts`, best as a `screen(…)`. */
export const provideSection = <Name extends keyof Sections>(
  name: Name,
  Shown: ComponentType<Sections[Name]>,
): void => sections[name].provide(Shown);

type SectionProps = { [Name in keyof Sections]: { of: Name } & Sections[Name] }[keyof Sections];

/** `<Section of="myShifts" user={user} />` */
export function Section({ of, ...props }: SectionProps) {
  const Shown = sections[of].useProvided() as ComponentType<object> | undefined;
  return <Awaited fallback={<SkeletonRows />}>{Shown ? <Shown {...props} /> : <SkeletonRows />}</Awaited>;
}
