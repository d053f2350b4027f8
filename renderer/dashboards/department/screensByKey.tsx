import type { DepartmentScreens } from '#areas/departments/shared/departmentScreens';

const added = import.meta.glob<{ screens: DepartmentScreens }>('../../areas/*/departmentViews.tsx', {
  eager: true,
});

/** The screens of a department: areas bring them in their `departmentViews.tsx`. */
export const screensByKey: DepartmentScreens = Object.assign(
  {},
  ...Object.values(added).map(({ screens }) => screens),
);
