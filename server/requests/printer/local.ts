import { Raw, type Handler } from '../../http/answer';

/** The program that connects a venue's own printers. Here pages go to a folder, so it only says where they are. */
export const localProgram: Handler = ({ name, site }) => {
    if (name !== 'local.py') return new Raw('text/plain', '', 404);
    const lines = [
        '#!/usr/bin/env python3',
        `print("Printed pages of ${new URL(site.url).host} are in its data folder, under spool.")`,
    ];
    return new Raw('text/x-python; charset=utf-8', lines.join('\n') + '\n');
};
