interface NativePrinter {
    print(options: {
        content: string;
        name: string;
        orientation: 'portrait';
        monochrome: boolean;
        duplex: boolean;
    }): Promise<void>;
}

/** Hands a page to the phone's own printing. Its dialog tells the user the rest. */
export async function nativePrint(name: string, content: string): Promise<void> {
    const { registerPlugin } = await import('@capacitor/core');
    const printer = registerPlugin<NativePrinter>('Printer');
    await printer.print({ content, name, orientation: 'portrait', monochrome: true, duplex: false });
}
