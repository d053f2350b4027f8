import type { ComponentType } from 'react';
import type { DepartmentScreenProps, DepartmentScreens } from '#areas/departments/shared/departmentScreens';
import { notBuiltPage } from '#ui/shell/notBuilt';

const added = import.meta.glob<{ screens: DepartmentScreens }>('../../areas/*/departmentViews.tsx', {
  eager: true,
});

const notBuilt = (title: string): ComponentType<DepartmentScreenProps> => {
  const Page = notBuiltPage(title);
  return props => <Page {...props} />;
};

/** The screens of a department that no area has brought yet; an area takes a row over in its `departmentViews.tsx`. */
const waiting: DepartmentScreens = {
  reports: notBuilt('Reports'),
};

export const screensByKey: DepartmentScreens = Object.assign(
  {},
  waiting,
  ...Object.values(added).map(({ screens }) => screens),
);
