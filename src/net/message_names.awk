# Generates message_names.h: the enums of message.proto as lists of names and numbers, with the names that code and
# scripts use: CBagList becomes CbagList (a capital after a capital is small), not_found_role becomes NotFoundRole.
function cppName(name,    letters, count, i, before, text) {
    count = split(name, letters, "")
    for (i = 1; i <= count; ++i) {
        if (letters[i] == "_") continue
        before = i == 1 ? "_" : letters[i - 1]
        if (before == "_")
            text = text toupper(letters[i])
        else
            text = text (before ~ /[A-Z]/ ? tolower(letters[i]) : letters[i])
    }
    return text
}
/^enum / { printf "#define %s_NAMES(X)", $2; listed = 1 }
/^  [A-Za-z0-9_]+ = / { printf " X(%s, %d)", cppName($1), $3 }
/^}/ && listed { print ""; listed = 0 }
