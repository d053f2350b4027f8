import { screen } from '#ui/shell/screen';

/** A screen of the departments' dashboard, by its key. */
export const screens = {
  forms: screen(() =>
    import('./department/DepartmentFormsScreen').then(module => module.DepartmentFormsScreen),
  ),
};
