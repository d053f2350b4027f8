import type { ComponentType } from 'react';
import type { Fields } from '#core/kit/answers';
import type { ScreenProps } from '#ui/shell/screen';
import type { MyDepartment } from '../services/workspace/access';
import type { DepartmentScreen } from '../vocabulary';

declare module '#ui/shell/views' {
  interface Views {
    /** One screen of one department, by its key, with what it is asked to show. */
    departmentScreen: { departmentId?: string; screen?: string; asked?: Fields };
  }
}

/** What a screen of the departments' dashboard gets besides what every screen does. */
export interface DepartmentScreenProps extends ScreenProps {
  /** The department, and what the person may do there. */
  department: MyDepartment;
  /** Which screens of it they have. */
  screens: readonly DepartmentScreen[];
  /** What whoever opened it wants to see: `{ risk: 'high' }` of the patients. */
  asked: Fields;
  /** Opens another screen of this department. */
  onOpenScreen: (key: string, asked?: Fields) => void;
}

/**
 * An area's `departmentParts.ts` exports `screens: DepartmentScreens`, by the keys of `departmentScreensFor`: they are
 * found by being there.
 */
export type DepartmentScreens = Readonly<Record<string, ComponentType<DepartmentScreenProps>>>;
