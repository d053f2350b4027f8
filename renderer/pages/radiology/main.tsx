/*
 * Mounts the placeholder for the radiology page, whose root isn't built yet.
 */
import { mountPage } from '../mountPage';
import { notBuiltYet } from '../NotBuiltYet';

mountPage(notBuiltYet('radiology'));
