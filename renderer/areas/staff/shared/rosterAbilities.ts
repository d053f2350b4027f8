export * from '../services/rosterAbilities';
