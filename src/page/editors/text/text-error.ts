/*
 * Ties the messages of refused text changes to the panel error 'textError'.
 */
import { panelError } from '../../session/panel-error.ts';

export const { show: showTextError, clear: clearTextError } = panelError('textError');
