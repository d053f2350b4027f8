import { PageHeader } from '#ui/page/PageHeader';
import type { ScreenProps } from '#ui/shell/screen';
import { MyShiftsPage } from '../shared/my-shifts/MyShiftsPage';

/** The own shifts inside a role's dashboard. */
export const MyShiftsScreen = ({ user }: ScreenProps) => (
  <>
    <PageHeader title="My Shifts" />
    <MyShiftsPage user={user} />
  </>
);
