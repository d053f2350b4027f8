import './shared/pendingTaskCount';
