/*
 * Turns a table's description into accessors on a record class's prototype, so that plain property
 * reads and writes go through DataObject. Getters read the typed record or the related objects.
 * Setters store the value first and call FieldChanged only when it differs, which marks the object
 * to be sent; quiet references and lists are set without that mark.
 */
import type { TableName } from '@wire/tables';
import type { DataObject } from './data-object';
import { Photo, SchemaOptions, buildSchema, listHolding } from './schema';

type Property = (
    name: string,
    get: (this: DataObject) => unknown,
    set?: (this: DataObject, value: never) => void,
) => unknown;

/** A picture has two properties: its address, and the content of one that the server does not have yet. */
function describePhoto(property: Property, name: string, content: string): void {
    const read = (object: DataObject) => (object.Record[name] as Photo | null) ?? { url: null, b64: null };
    // Stores a new Photo instead of altering the old one, because patchValue and _PrepareChange
    // tell pictures apart by identity.
    const write = (object: DataObject, photo: Photo) => {
        object.patchValue(object.Record, name, photo);
        object.FieldChanged(name);
    };
    property(
        name,
        function () {
            return read(this).url;
        },
        function (url: string | null) {
            // A new address drops the old content, and the null b64 lets _PrepareChange read the
            // new picture.
            if (url !== read(this).url) write(this, { url, b64: null });
        },
    );
    property(
        content,
        function () {
            return read(this).b64;
        },
        function (b64: string | null) {
            if (b64 !== read(this).b64) write(this, { url: read(this).url, b64 });
        },
    );
}

/**
 * Gives a record class its properties, from the table's description: plain fields, references and lists. The class
 * says their types in an interface of its own name. Writing a field marks the object to be updated when it changed.
 */
export function describe(record: { prototype: DataObject }, table: TableName, options: SchemaOptions = {}): void {
    const schema = buildSchema(table, options);
    const { prototype } = record;
    // One schema serves all instances through the prototype; DataObject only declares the field,
    // so no instance field hides it.
    Object.defineProperty(prototype, '_schema', { value: schema });
    const property: Property = (name, get, set) => {
        // What the class itself says of a property holds.
        if (!Object.hasOwn(prototype, name)) Object.defineProperty(prototype, name, { get, set, configurable: true });
    };

    for (const { name, type } of schema.plain) {
        // Left to the parent block below: property() skips names already defined, so a plain
        // accessor made here would keep out the one that calls WriteStatus.
        if (name === 'status' && options.parent) continue;
        if (type === 'photo') {
            // A field photo gets its content as photo64 unless the options give another name.
            describePhoto(property, name, options.names?.[`${name}64`] ?? `${name}64`);
            continue;
        }
        property(
            name,
            function () {
                return this.Record[name];
            },
            function (value: unknown) {
                if (this.patchValue(this.Record, name, value)) this.FieldChanged(name);
            },
        );
    }
    if (options.parent) {
        const parent = options.parent;
        // The parent option has to name one of the table's references, since its list is needed
        // for WriteStatus.
        const list = schema.references.find(({ name }) => name === parent)!;
        property(
            'status',
            function () {
                return this.Record.status;
            },
            function (value: string | null) {
                // Fetched before WriteStatus, which may take this object out of the parent's list.
                const holder = this.GetChild(parent);
                if (!this.WriteStatus(value, holder, listHolding(list)!, options.touchesParent)) return;
                if (options.touchesParent && value === 'DE') holder?.Touch();
            },
        );
    }
    for (const { name } of schema.references) {
        // A quiet reference is still set, but does not cause the object to be sent.
        const quiet = options.quiet?.includes(name);
        property(
            name,
            function () {
                return this.GetChild(name);
            },
            function (value: DataObject | null) {
                if (this.SetChild(name, value) && !quiet) this.FieldChanged(name);
            },
        );
    }
    for (const { name, single } of schema.lists) {
        if (single) {
            property(
                name,
                function () {
                    return this.GetChild(name);
                },
                function (value: DataObject | null) {
                    // No FieldChanged here: Change is built from plain fields and references, so a
                    // list has nothing to send.
                    this.SetChild(name, value);
                },
            );
            continue;
        }
        // Without a setter, assigning to a list throws in module code; members change through
        // calls such as AddChild.
        property(name, function () {
            return this.GetChildren(name);
        });
    }
}
