import type { ComponentType } from 'react';
import { createRoot } from 'react-dom/client';
import type { StoredSessionUser } from '#core/session/sessionStore';
import type { TestWorld } from '#servers/kit/testWorld';
import type { Measure } from '#tools/lib/measures';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { departmentWorkspaceService } from '../services/departmentWorkspaceService';
import type { MyDepartment } from '../services/workspace/access';
import type { DepartmentScreenProps } from '../shared/departmentScreens';
import { departmentScreensFor } from '../vocabulary';
import { DepartmentOverviewScreen } from './overview/DepartmentOverviewScreen';
import { DepartmentPatientsScreen } from './patients/DepartmentPatientsScreen';

let world: TestWorld;
let user: StoredSessionUser;
let department: MyDepartment;

const frame = () => new Promise(requestAnimationFrame);
const nothing = () => {};

/** From the press to the first rows of the screen, with the server's answers. */
const opened = (
  name: string,
  Screen: ComponentType<DepartmentScreenProps>,
  limit: number,
  isThere: (place: HTMLElement) => boolean,
): Measure => ({
  name,
  limit,
  async before() {
    ({ world, user } = await startWork('doctor'));
    const { departments } = await departmentWorkspaceService.myDepartments();
    department = departments.find(each => each.name === 'Internal Medicine')!;
  },
  async run() {
    const place = document.createElement('div');
    document.body.append(place);
    const root = createRoot(place);
    const start = performance.now();
    root.render(
      <VeltoProvider>
        <Screen
          user={user}
          department={department}
          screens={departmentScreensFor(department)}
          asked={{}}
          onOpenScreen={nothing}
          onNavigate={nothing}
          onLogout={nothing}
        />
      </VeltoProvider>,
    );
    while (!isThere(place)) await frame();
    const taken = performance.now() - start;
    root.unmount();
    place.remove();
    return taken;
  },
  after: () => world.close(),
});

// Other cards open with what they showed before, and would be there at once from the second time on.
export const overview = opened(
  'the figures of a department’s overview, asked for and drawn',
  DepartmentOverviewScreen,
  300,
  place => /Active patients\d/.test(place.textContent ?? ''),
);
export const patients = opened(
  'a department’s patients, asked for and drawn',
  DepartmentPatientsScreen,
  150,
  place => place.querySelectorAll('tbody tr').length >= 10,
);
