import type { SymbolKind } from './types.ts'

/**
 * What counts as a declaration, asked in the terms of each grammar. The capture around a declaration is its kind. Others:
 * `name`; `from`, where it begins further up; `owner`, which it names itself; `member`, a name with its owner before it.
 */
const FUNCTION_VALUE = '[(arrow_function) (function_expression) (generator_function)]'

/**
 * Variables count only when they hold a function: in `const a = 1, b = () => 2` only `b` is found.
 * The kind is captured on the declarator, not on the whole statement, so the end line is the
 * declarator's. Methods are asked for inside `class_body`, which leaves out those of object
 * literals.
 */
const SCRIPT = `
  (class_declaration name: (_) @name) @class
  (function_declaration name: (_) @name) @function
  (generator_function_declaration name: (_) @name) @function
  (lexical_declaration kind: "const" (variable_declarator name: (identifier) @name value: ${FUNCTION_VALUE}) @const)
  (lexical_declaration kind: "let" (variable_declarator name: (identifier) @name value: ${FUNCTION_VALUE}) @variable)
  (variable_declaration (variable_declarator name: (identifier) @name value: ${FUNCTION_VALUE}) @variable)
  (class_body (method_definition name: [(property_identifier) (private_property_identifier)] @name) @method)`

/**
 * Adds to the shared rows the nodes that only the TypeScript grammars know. They can't move into
 * `SCRIPT`, as a query that names an unknown node does not compile, and JavaScript uses `SCRIPT`
 * too. For the same reason class fields are asked for here as `public_field_definition` and in the
 * JavaScript row as `field_definition`. Each overload signature has a name at its own position, so
 * each becomes a declaration of its own.
 */
const TYPED_SCRIPT = `${SCRIPT}
  (abstract_class_declaration name: (_) @name) @class
  (interface_declaration name: (_) @name) @interface
  (enum_declaration name: (_) @name) @enum
  (type_alias_declaration name: (_) @name) @type
  (internal_module name: [(identifier) (nested_identifier)] @name) @module
  (module name: [(identifier) (nested_identifier)] @name) @module
  (function_signature name: (_) @name) @function
  (class_body (public_field_definition name: (property_identifier) @name value: ${FUNCTION_VALUE}) @method)
  (class_body (abstract_method_signature name: (property_identifier) @name) @method)
  (class_body (method_signature name: (property_identifier) @name) @method)
  (interface_body (method_signature name: (property_identifier) @name) @method)`

/** In C a function's name lies inside its return type: \`char **name(int)\`. */
const functionNamed = (name: string) => {
  const declared = `(function_declarator declarator: ${name})`
  // Four shapes are tried: bare, by reference, one pointer and two. `char **name(int)` takes the
  // last, its function lying under two pointer declarators; a third star would fit none.
  return `[
    ${declared}
    (reference_declarator ${declared})
    (pointer_declarator declarator: ${declared})
    (pointer_declarator declarator: (pointer_declarator declarator: ${declared}))]`
}

/**
 * An `endless` pattern must not carry the `g` flag: one reader serves every text of its grammar,
 * and `test` would then start where the last match ended.
 */
export interface Grammar {
  file: string
  /**
   * Each match must capture one kind and a `name` or `member`, or `declarationOf` throws and the
   * whole text fails.
   */
  query: string
  /** A text that must not be given to it. */
  endless?: RegExp
}

export const GRAMMARS = {
  typescript: { file: 'tree-sitter-typescript.wasm', query: TYPED_SCRIPT },
  tsx: { file: 'tree-sitter-tsx.wasm', query: TYPED_SCRIPT },
  javascript: {
    file: 'tree-sitter-javascript.wasm',
    query: `${SCRIPT}
      (class_body (field_definition property: (property_identifier) @name value: ${FUNCTION_VALUE}) @method)`,
  },
  python: {
    file: 'tree-sitter-python.wasm',
    query: `
      (decorated_definition definition: (class_definition name: (_) @name) @class) @from
      (decorated_definition definition: (function_definition name: (_) @name) @function) @from
      (class_definition name: (_) @name) @class
      (function_definition name: (_) @name) @function`,
  },
  go: {
    file: 'tree-sitter-go.wasm',
    query: `
      (type_spec name: (_) @name type: (struct_type)) @struct
      (type_spec name: (_) @name type: (interface_type)) @interface
      (type_spec name: (_) @name) @type
      (type_alias name: (_) @name) @type
      (function_declaration name: (_) @name) @function
      (method_declaration
        receiver: (parameter_list (parameter_declaration type: (_) @owner)) name: (_) @name) @method`,
  },
  rust: {
    file: 'tree-sitter-rust.wasm',
    query: `
      (struct_item name: (_) @name) @struct
      (enum_item name: (_) @name) @enum
      (trait_item name: (_) @name) @trait
      (impl_item type: (_) @name) @impl
      (mod_item name: (_) @name) @module
      (function_item name: (_) @name) @function
      (function_signature_item name: (_) @name) @function
      (type_item name: (_) @name) @type
      (associated_type name: (_) @name) @type`,
  },
  java: {
    file: 'tree-sitter-java.wasm',
    query: `
      (class_declaration name: (_) @name) @class
      (record_declaration name: (_) @name) @class
      (interface_declaration name: (_) @name) @interface
      (annotation_type_declaration name: (_) @name) @interface
      (enum_declaration name: (_) @name) @enum
      (method_declaration name: (_) @name) @function
      (constructor_declaration name: (_) @name) @function`,
  },
  csharp: {
    file: 'tree-sitter-c-sharp.wasm',
    // Types nested this deep keep its parser busy for minutes, and nothing stops it.
    endless: /(?:<[^<>;{}]{0,80}){200}/,
    query: `
      (class_declaration name: (_) @name) @class
      (record_declaration name: (_) @name) @class
      (struct_declaration name: (_) @name) @struct
      (interface_declaration name: (_) @name) @interface
      (enum_declaration name: (_) @name) @enum
      (method_declaration name: (_) @name) @function
      (constructor_declaration name: (_) @name) @function
      (local_function_statement name: (_) @name) @function`,
  },
  cpp: {
    file: 'tree-sitter-cpp.wasm',
    query: `
      (class_specifier name: (_) @name body: (_)) @class
      (struct_specifier name: (_) @name body: (_)) @struct
      (type_definition type: (struct_specifier !name) declarator: (type_identifier) @name) @struct
      (enum_specifier name: (_) @name body: (_)) @enum
      (function_definition
        declarator: ${functionNamed('[(identifier) (field_identifier) (destructor_name) (operator_name)] @name')}) @function
      (function_definition declarator: ${functionNamed('(qualified_identifier) @member')}) @method
      (field_declaration_list (field_declaration declarator: ${functionNamed('(field_identifier) @name')}) @method)
      (field_declaration_list
        (declaration declarator: (function_declarator declarator: [(identifier) (destructor_name)] @name)) @method)`,
  },
  php: {
    file: 'tree-sitter-php.wasm',
    query: `
      (namespace_definition name: (_) @name) @module
      (class_declaration name: (_) @name) @class
      (interface_declaration name: (_) @name) @interface
      (trait_declaration name: (_) @name) @trait
      (function_definition name: (_) @name) @function
      (method_declaration name: (_) @name) @function`,
  },
  ruby: {
    file: 'tree-sitter-ruby.wasm',
    query: `
      (module name: (_) @name) @module
      (class name: (_) @name) @class
      (method name: (_) @name) @function
      (singleton_method name: (_) @name) @function`,
  },
  bash: { file: 'tree-sitter-bash.wasm', query: '(function_definition name: (_) @name) @function' },
} satisfies Record<string, Grammar>

/**
 * Also the key under which `parse.ts` keeps its opened readers. A new grammar is used once a
 * family in `languages.ts` names it.
 */
export type GrammarName = keyof typeof GRAMMARS

/** What a query captures, by the names above. */
export type CaptureName = SymbolKind | 'name' | 'from' | 'owner' | 'member'

/** The parser itself, and the grammars. */
export const GRAMMAR_FILES: readonly string[] = [
  'tree-sitter.wasm',
  ...Object.values(GRAMMARS).map(({ file }) => file),
]
