import { LaboratoryApp } from '#auth/laboratory/LaboratoryApp';
import { setSessionScope } from '#core/session/sessionStore';
import { mountPage } from '../mountPage';

setSessionScope('laboratory');
mountPage(LaboratoryApp);
