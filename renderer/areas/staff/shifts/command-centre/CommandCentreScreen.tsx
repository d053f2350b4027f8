import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { rosterService } from '../../services/rosterService';
import { HeadNurseCommandCentre } from './HeadNurseCommandCentre';

/** Narrowed to the wards that she leads; where nobody knows them, to none. */
export function CommandCentreScreen() {
  const lead = useLoaded({
    load: signal =>
      rosterService.getMyLeadWards(signal).then(
        ({ wards }) => ({ wards, isKnown: true }),
        () => ({ wards: [], isKnown: false }),
      ),
  });
  return (
    <Loaded from={lead}>
      {({ wards, isKnown }) => <HeadNurseCommandCentre leadWards={wards} knowsWards={isKnown} />}
    </Loaded>
  );
}
