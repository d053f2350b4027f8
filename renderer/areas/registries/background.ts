import './postmortem/postmortemCount';
