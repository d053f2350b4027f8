import { setSessionScope } from '#core/session/sessionStore';
import { NurseOfflineBanner } from '#ui/shell/OfflineBar';
import { mountPage } from '../mountPage';
import { NotBuiltYet } from '../NotBuiltYet';

setSessionScope('nurse');
mountPage(() => (
  <NurseOfflineBanner>
    <NotBuiltYet page="nurse" roleLabel="Nurse" />
  </NurseOfflineBanner>
));
