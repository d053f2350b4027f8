import { PageHeader } from '#ui/page/PageHeader';
import type { ScreenProps } from '#ui/shell/screen';
import { MyShiftsPage } from '../shared/my-shifts/MyShiftsPage';
import { OnCallNote } from '../shared/OnCallNote';

/** The own shifts inside a role's dashboard. */
export const MyShiftsScreen = ({ user }: ScreenProps) => (
  <>
    <PageHeader
      title="My Shifts"
      detail={
        <>
          {'\u200b'}
          <OnCallNote user={user} lead="" />
        </>
      }
    />
    <MyShiftsPage user={user} />
  </>
);
