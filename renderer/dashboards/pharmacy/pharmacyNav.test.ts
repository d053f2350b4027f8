import { expect, test } from 'vitest';
import { ROLE_SCREENS } from '#core/access/permissionMatrix';
import { canAccessScreen, SCREEN_ACCESS_RULES } from '#core/access/screenRules';
import { PHARMACY_NAV_PAGES } from './pharmacyNav';

const offered = (screens: readonly string[]) =>
  PHARMACY_NAV_PAGES.filter(({ id, ungated }) => {
    const views = screens.map(screen => SCREEN_ACCESS_RULES[screen]?.view);
    const has = (resource: string, action: string) =>
      views.some(view => view?.resource === resource && view.action === action);
    return ungated || canAccessScreen(id, has);
  }).map(({ id }) => id);

test.each(['pharmacist', 'senior pharmacist', 'pharmacy technician', 'pharmacy assistant', 'pharmacy'])(
  'a %s is offered every entry of the pharmacy',
  role => {
    expect(offered(ROLE_SCREENS[role] ?? [])).toEqual(PHARMACY_NAV_PAGES.map(({ id }) => id));
  },
);

test('without rights only what is personal is left, so each other entry can be taken from somebody', () => {
  expect(offered([])).toEqual(['dashboard', 'pharmacy-tasks', 'calendar', 'myShifts', 'myAssignedDocuments']);
});
