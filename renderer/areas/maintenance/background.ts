import { watchUnsentAlarms } from './shared/unsentAlarms';

// Whoever reported an emergency without a connection may have gone on to another screen.
watchUnsentAlarms();
