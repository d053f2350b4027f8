import { DepartmentStateNote } from '#areas/departments/shared/DepartmentStateNote';
import { departmentScreensFor } from '#areas/departments/vocabulary';
import type { Fields } from '#core/kit/answers';
import { Loaded } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { PageCard } from '#ui/page/PageCard';
import { Awaited, type ScreenProps } from '#ui/shell/screen';
import { DepartmentScreenErrorBoundary } from './DepartmentScreenErrorBoundary';
import { useMyDepartments } from './myDepartments';
import { screensByKey } from './screensByKey';

interface DepartmentPlaceViewProps extends ScreenProps {
  place: { departmentId?: string; screen?: string; asked?: Fields };
}

/** The same each time: a screen may tell by it that somebody has asked anew. */
const NOTHING: Fields = {};

/** One screen of one department; one that the page does not know is the overview. */
export function DepartmentPlaceView({ place, ...props }: DepartmentPlaceViewProps) {
  const { departmentId = '', screen = 'overview', asked = NOTHING } = place;
  const mine = useMyDepartments();
  const open = (key: string, wanted?: Fields) =>
    props.onNavigate('departmentScreen', { departmentId, screen: key, asked: wanted });
  // Once they are known, how old their list is would read as if the screen below were: that says so itself.
  if (!mine.data)
    return (
      <Loaded from={mine} failed="Your departments could not be loaded.">
        {() => null}
      </Loaded>
    );
  const department = mine.data.departments.find(({ _id }) => _id === departmentId);
  const Screen = screensByKey[screen] ?? screensByKey.overview;
  if (!department || !Screen) return <PageCard>You have no access to this department any more.</PageCard>;
  return (
    // To the frame all screens are one view, so that one that has failed would stand for the others, too.
    <DepartmentScreenErrorBoundary resetKey={`${departmentId} ${screen}`}>
      {screen !== 'beds' && <DepartmentStateNote state={department.state} reason={department.stateReason} />}
      <Awaited fallback={<SkeletonRows />}>
        <Screen
          {...props}
          department={department}
          screens={departmentScreensFor(department)}
          asked={asked}
          onOpenScreen={open}
        />
      </Awaited>
    </DepartmentScreenErrorBoundary>
  );
}
