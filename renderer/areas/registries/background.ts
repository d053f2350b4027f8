import { subscribeToDataChanges } from '#core/events/dataChanged';
import { followDeaths } from './services/deathsToFollow';
import './postmortem/postmortemCount';

subscribeToDataChanges(['deaths'], () => void followDeaths());
void followDeaths();
