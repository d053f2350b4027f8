import type { DepartmentScreens } from '#areas/departments/shared/departmentScreens';

const added = import.meta.glob<{ screens: DepartmentScreens }>('../../areas/*/departmentParts.ts', {
  eager: true,
});

/** The screens of a department: areas bring them in their `departmentParts.ts`. */
export const screensByKey: DepartmentScreens = Object.assign(
  {},
  ...Object.values(added).map(({ screens }) => screens),
);
